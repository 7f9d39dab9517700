// Vertex programs. Each family below has one function, which the maker of the shader files calls. It puts two numbers
// ahead of this file: `stages`, the textures of the draw, and `grounded`, the one that lies on the ground (or -1).
//
// A program reads what a vertex has (inPosition, inNormal, inColour, inBlendWeight, inTangent, inTexture[0..3]) and
// sets `position`, `colour[0..1]`, `place[0..3]` (where each texture is looked up) and `pointSize`.

// What the game keeps in the registers (VertexRegister in src/render/Shaders.h). Those of effects are further down.
#define neutral c[1].x           // a colour that leaves a texture as it is: 0.5, for the two are doubled
#define camera c[3].xyz
#define sideways c[4].xyz        // to the viewer's right or left, level with the ground
#define environmentLevel c[5].x
#define ambient c[6].rgb
#define diffuse c[7].rgb
#define lightDirection c[8].xyz  // towards the light, in the object's space
#define transform(i) c[9 + i]
#define fogPlane c[13]
#define groundScale c[15].xy     // of coordinates that come from the ground
#define lightMapU c[17]
#define lightMapV c[18]
#define fresnelScale c[19].x
#define fresnelBias c[19].y
#define fresnelPower c[19].z
#define eye c[20].xyz            // in the object's space
#define objectSide c[21].xyz     // the viewer's sideways axis, in the object's space
#define objectUp c[22].xyz       // the way up, in the object's space
#define bone(i) c[24 + i]        // three registers each
#define scroll(i) c[25 + i].xy

vec4 ToScreen(vec4 point)
{
    return vec4(dot(transform(0), point), dot(transform(1), point), dot(transform(2), point),
                dot(transform(3), point));
}

vec3 point; // where the vertex stands, in the object's space
void Stand(vec3 at)
{
    point = at;
    position = ToScreen(vec4(point, 1.0));
}

void Fog()
{
    fog = dot(fogPlane, vec4(point, 1.0));
}

vec4 Place(int set, int stage)
{
    return vec4(inTexture[set].xy + scroll(stage), 0.0, 1.0);
}

// Where a mirrored picture of the surroundings is looked up: the sky is its top, the ground its bottom.
vec4 Mirrored(vec3 normal)
{
    vec3 seen = reflect(normalize(point - eye), normal);
    return vec4(0.5 + 0.5 * dot(seen, objectSide), 0.5 - 0.5 * dot(seen, objectUp), 0.0, 1.0);
}

float Fresnel(vec3 normal)
{
    float facing = abs(dot(normalize(eye - point), normal));
    return clamp(fresnelBias + fresnelScale * pow(1.0 - facing, max(fresnelPower, 1.0)), 0.0, 1.0);
}

// ---- The track -----------------------------------------------------------------------------------------------

// The colour of a shape that has none: under a texture the neutral one; bare shapes are shadows.
vec4 Plain()
{
    return stages > 0 ? vec4(vec3(neutral), 1.0) : vec4(0.0, 0.0, 0.0, 1.0);
}

void Flat()
{
    Stand(inPosition.xyz);
    colour[0] = Plain();
    for (int i = 0; i < stages; ++i)
        place[i] = Place(i, i);
}

void Gouraud()
{
    Flat();
    colour[0] = inColour;
}

// The texture that lies on the ground has no coordinates in the vertex, and neither has the mirror of a road.
void PlaceAround(int mirror)
{
    for (int i = 0, set = 0; i < stages; ++i)
        if (i == grounded)
            place[i] = vec4(point.xz * groundScale + scroll(i), 0.0, 1.0);
        else if (i != mirror)
            place[i] = Place(set++, i);
}

void Grounded()
{
    Gouraud();
    PlaceAround(-1);
}

// A road that mirrors what stands on it. Texture 1 is the mirrored scene as the viewer sees it, upside down.
void Wet()
{
    Gouraud();
    PlaceAround(1);
    place[0].zw = point.xz;
    float lens = length(transform(1).xyz);
    place[1] = vec4(position.w + position.x, position.w + position.y, camera.y - point.y, lens);
}

// A dry road that shines against the light. Texture 1 is what stands around the track; its place is the way from the
// viewer, which changes evenly over a triangle however large it is.
void Sunny()
{
    Gouraud();
    PlaceAround(1);
    place[1] = vec4(point - camera, 1.0);
}

// Windows. Texture 1 is what they mirror.
void Glass()
{
    Gouraud();
    vec3 seen = reflect(normalize(point - camera), inNormal);
    if (stages > 1)
        place[1] = vec4(0.5 + 0.5 * dot(seen, sideways), 0.5 - 0.5 * seen.y, 0.0, 1.0);
}

// Flat pictures that turn to the viewer: trees, people. The fourth number of the position is the offset sideways.
void FaceMe()
{
    Stand(inPosition.xyz + sideways * inPosition.w);
    colour[0] = inColour;
    place[0] = Place(0, 0);
}

#define waterSurface c[31].x // its height
#define murk c[32].x

void SeaFloor()
{
    Gouraud();
    float depth = max(waterSurface - point.y, 0.0);
    colour[1] = vec4(exp(-depth * murk)); // how much of the floor is still seen through the water
}

// ---- Lit things ----------------------------------------------------------------------------------------------

// In full light a texture looks as it is.
vec3 Light(vec3 normal)
{
    return (ambient + diffuse * max(dot(normal, lightDirection), 0.0)) * (stages > 0 ? 0.5 : 0.5 / neutral);
}

void Lit()
{
    Flat();
    colour[0] = vec4(Light(inNormal), 1.0);
}

// With highlights that the render state adds.
void Specular()
{
    Lit();
    vec3 halfway = normalize(normalize(eye - point) + lightDirection);
    colour[1] = vec4(diffuse * pow(max(dot(inNormal, halfway), 0.0), 16.0), 1.0);
}

// ---- Bikes and riders ----------------------------------------------------------------------------------------
// Texture 0 is the livery, 1 the light on the track, 2 what the paint mirrors, 3 a normal map or damage.

// A direction as the viewer sees it: to the side, upwards, and level away from him.
vec3 Seen(vec3 direction)
{
    return vec3(dot(direction, objectSide), dot(direction, objectUp), dot(direction, cross(objectSide, objectUp)));
}

// What the pixel programs do (bikes.glsl), for machines without them.
vec3 Daylight(vec3 normal)
{
    float open = min(dot(inColour.rgb, vec3(0.333)) * 2.0, 1.0), up = dot(normal, objectUp) * 0.5 + 0.5;
    vec3 sky = ambient * ambient * (0.25 + 0.95 * up), sun = diffuse * diffuse;
    float sunny = max(dot(normal, lightDirection), 0.0) * smoothstep(0.2, 0.6, open);
    return sqrt((sky + sun * 0.10 * (1.0 - up)) * open + sun * sunny);
}

// Light falls on paint pixel by pixel, so everything that it depends on goes along.
void Painted(vec3 normal, vec3 tangent)
{
    vec3 way = eye - point;
    colour[0] = stages > 1 ? inColour : vec4(Daylight(normal) * 0.5, 1.0);
    colour[1] = vec4(0.0, 0.0, fresnelScale * 0.5, environmentLevel);

    place[0] = vec4(inTexture[0].xy, dot(normal, lightDirection), dot(way, lightDirection));
    place[1] = vec4(dot(lightMapU, vec4(point, 1.0)), dot(lightMapV, vec4(point, 1.0)),
                    dot(lightDirection, tangent), dot(lightDirection, cross(normal, tangent)));
    place[2] = vec4(Seen(normal), fresnelBias);
    place[3] = vec4(Seen(way), fresnelPower);
}

void Bike()
{
    Stand(inPosition.xyz);
    Painted(inNormal, inTangent.xyz * 2.0 - 1.0);
    place[0].xy += scroll(0);
}

// Red and green of the blend weights name two bones, blue is the weight of the first.
vec3 Boned(vec4 at)
{
    ivec2 first = ivec2(inBlendWeight.rg * 255.0 + 0.5) * 3;
    vec3 one = vec3(dot(bone(first.x), at), dot(bone(first.x + 1), at), dot(bone(first.x + 2), at));
    vec3 other = vec3(dot(bone(first.y), at), dot(bone(first.y + 1), at), dot(bone(first.y + 2), at));
    return mix(other, one, inBlendWeight.b);
}
vec3 BonedDirection(vec3 direction)
{
    return normalize(Boned(vec4(direction, 0.0)));
}

void Animated()
{
    Stand(Boned(vec4(inPosition.xyz, 1.0)));
    colour[0] = Plain();
    if (stages > 0)
        Painted(BonedDirection(inNormal), BonedDirection(inTangent.xyz * 2.0 - 1.0));
}

// ---- Shadows and cartoon ---------------------------------------------------------------------------------------

// A volume: what faces away from the light is drawn out along it. The light is as long as the shadow here.
void Shadow()
{
    float away = dot(inNormal, lightDirection) > 0.0 ? 1.0 : 0.0;
    Stand(inPosition.xyz + lightDirection * away);
}

void AnimatedShadow()
{
    vec3 away = dot(BonedDirection(inNormal), lightDirection) > 0.0 ? lightDirection : vec3(0.0);
    Stand(Boned(vec4(inPosition.xyz, 1.0)) + away);
}

// Texture 1 holds the steps of light, texture 2 the ink of the edges.
void Inked(vec3 normal)
{
    colour[0] = vec4(inColour.rgb, 1.0);
    place[0] = vec4(inTexture[0].xy, 0.0, 1.0);
    place[1] = vec4(0.5 + 0.5 * dot(normal, lightDirection), 0.5, 0.0, 1.0);
    place[2] = vec4(abs(dot(normal, normalize(eye - point))), 0.5, 0.0, 1.0);
}

void Toon()
{
    Stand(inPosition.xyz);
    Inked(inNormal);
}

void AnimatedToon()
{
    Stand(Boned(vec4(inPosition.xyz, 1.0)));
    Inked(BonedDirection(inNormal));
}

// ---- Particles, spray and drops ----------------------------------------------------------------------------------

#define ticks c[29].x        // the clock by which particles are born
#define speedCurve c[30]     // how far one has come along its velocity
#define driftCurve c[31]     // and along the way of wind and gravity
#define driftWay c[32].xyz
#define colourChange c[33].rgb
#define alphaCurve c[34]
#define fadeInCurve c[35]
#define sizeCurve c[36]      // pixels, a metre away
#define largestSize c[37].x  // pixels
#define streakTicks c[38].x  // of flight that one sees at once
#define groundFade c[38].y   // metres over the ground in which it begins; 0: the ground cuts it off
#define isCloud c[38].z      // light falls on it

// A value that changes with age: start, change, change of the change, and a part that differs between particles.
float AtAge(vec4 curve, float age, float chance)
{
    return curve.w + age * (curve.x + age * curve.y) + curve.z * chance;
}

// Where a particle is at an age: born at inPosition with the velocity inNormal.
vec3 Flight(float age, float chance)
{
    return inPosition.xyz + inNormal * AtAge(speedCurve, age, chance) + driftWay * AtAge(driftCurve, age, chance);
}

vec2 Turned(vec2 corner, vec2 direction)
{
    return vec2(corner.x * direction.x - corner.y * direction.y, corner.x * direction.y + corner.y * direction.x);
}

// How light from a direction (to the right, up, towards the viewer) is made up of the three in a cloud's texture.
vec3 FromThreeSides(vec3 light)
{
    vec3 parts = vec3(dot(light, vec3(0.8165, 0.0, 0.5774)), dot(light, vec3(-0.4082, 0.7071, 0.5774)),
                      dot(light, vec3(-0.4082, -0.7071, 0.5774)));
    parts = max(parts, 0.0);
    return parts * parts;
}

// A square that faces the viewer, drawn out along its path. Its texture has four pictures.
void Particles()
{
    float age = ticks - inBlendWeight.x, chance = inColour.a;
    Stand(Flight(age, chance));
    colour[0].rgb = inColour.rgb + colourChange * age;
    colour[0].a = clamp(AtAge(alphaCurve, age, chance), 0.0, 1.0) * clamp(AtAge(fadeInCurve, age, chance), 0.0, 1.0);
    colour[0].a = max(colour[0].a - 0.03, 0.0) * 1.03; // what nobody sees covers most of the picture
    pointSize = 0.0;
    if (colour[0].a == 0.0)
        return;

    float size = AtAge(sizeCurve, age, chance) * (0.75 + 0.5 * chance) / max(position.w, 0.01);
    size = clamp(size, 0.0, largestSize);
    vec2 corner = vec2(gl_VertexID & 1, 1 - (gl_VertexID >> 1)) * 2.0 - 1.0;
    float luck = fract(chance * 31.875), angle = 6.2832 * luck + (luck - 0.5) * 0.02 * age;
    vec2 turn = vec2(cos(angle), sin(angle)), offset = Turned(corner, turn) * size;

    vec4 before = ToScreen(vec4(Flight(max(age - streakTicks, 0.0), chance), 1.0));
    vec2 way = (position.xy / position.w - before.xy / max(before.w, 0.01)) / screen.zw * 0.5;
    float far = length(way);
    if (streakTicks > 0.0 && far > 0.01)
        offset += way / far * dot(offset, way / far) * min(far / max(size, 1.0), 40.0);
    position.xy += offset * screen.zw * position.w;

    vec2 picture = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 0.98 + 0.01;
    picture += vec2(mod(floor(chance * 255.5), 2.0), mod(floor(chance * 127.75), 2.0));
    float metre = screen.w * position.w / length(transform(1).xyz); // for each pixel
    float soft = min(groundFade, size * metre * 0.7);
    place[1] = vec4(picture * 0.5, (point.y - inPosition.y + offset.y * metre) / max(soft, 0.001), isCloud);

    vec3 towards = normalize(eye - point);
    vec3 sun = vec3(Turned(vec2(dot(lightDirection, objectSide), lightDirection.y), vec2(turn.x, -turn.y)),
                    dot(lightDirection, towards));
    place[2] = vec4(FromThreeSides(sun), max(-sun.z, 0.0));
    place[3] = vec4(FromThreeSides(vec3(Turned(vec2(0.0, 0.8), vec2(turn.x, -turn.y)), 0.6)), 0.0);
}

#define trailRamps c[40].xy // how fast one fades, and how fast it appears
#define trailLight c[40].z
#define trailAlpha c[40].w
#define trailClock c[41].x
#define trailGrowth c[41].y
#define trailWidth c[41].z // of a fresh one

// The ribbon of spray behind a wheel: it grows wider along inNormal and fades.
void WaterTrail()
{
    float age = max(trailClock - inTexture[0].x, 0.0);
    Stand(inPosition.xyz + inNormal * (trailWidth * 0.7 + trailGrowth * 0.08 * sqrt(age)));
    float strength = clamp(age * trailRamps.y, 0.0, 1.0) * clamp(1.0 - age * trailRamps.x, 0.0, 1.0);
    colour[0] = vec4(vec3(trailLight), trailAlpha * strength * inBlendWeight.x);
    place[0] = vec4(inTexture[1].x, inTexture[0].x, 0.0, 1.0);
}

// A drop on the lens: place, size and alpha in the position; direction and length of its streak in the normal;
// the corner in texture 0.
void Droplets()
{
    vec2 corner = (inTexture[0].xy - 0.5) * inPosition.z;
    vec2 along = inNormal.xy, across = vec2(along.y, -along.x);
    Stand(vec3(inPosition.xy + across * corner.x + along * corner.y * max(inNormal.z, 1.0), 0.0));
    colour[0] = vec4(vec3(neutral), inPosition.w);
    place[0] = vec4(inTexture[0].xy, along);
    float flattest = inPosition.z > 0.15 ? 0.0 : 0.5; // a film of water, or a drop
    place[2] = vec4(position.w + position.x, position.w - position.y, flattest, 2.0 * position.w);
}

// ---- Water -----------------------------------------------------------------------------------------------------

#define pictureScale c[33].xy // by the track's file, like the next one
#define waveScale c[34].xy
#define gridFrame(i) c[37 + i] // from the grid into the world

// A grid that lies in front of the viewer. Its mirror is a picture of the whole view.
void Water()
{
    vec4 at = vec4(inPosition.xyz, 1.0);
    Stand(vec3(dot(gridFrame(0), at), dot(gridFrame(1), at), dot(gridFrame(2), at)));
    colour[0] = vec4(vec3(neutral), inTexture[0].x);
    colour[1] = vec4(normalize(lightDirection) * 0.5 + 0.5, 0.0);
    place[0] = vec4(point.xz * pictureScale, objectSide.xz);
    place[1] = vec4(point.xz * waveScale, scroll(1));
    place[2] = vec4(0.5 * (position.w + position.x), 0.5 * (position.w - position.y), 0.0, position.w);
    place[3] = vec4(point - eye, 0.0);
}
