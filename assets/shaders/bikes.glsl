// Bikes, riders and their glass.
//
// Textures: 0 livery, 1 the light on the track, 2 what is mirrored, 3 wear or a normal map.
//
// A vertex colour is how much of the sky a place sees, half being all of it. Its alpha is the material: from 1 down to
// a half lacquer that is less and less smooth, from there down to 0 metal.

// Registers, which src/render/LightSetup.cpp fills
#define shine c[0].rgb     // of the sun in the paint
#define opacity c[1].z
#define mirroring c[1].w
#define lampLevel c[1].x   // lamps, which neither shine nor mirror
#define lampOpacity c[1].w
#define ambient Light(c[2].rgb) // of the place
#define sunlight Light(c[3].rgb)
#define scratches c[4].x
#define grass c[4].y
#define gravel c[4].z

struct Surface
{
    vec3 normal, view; // as the viewer sees them: to the side, up, away
    float facing;      // 1 towards the viewer, 0 edge on
    float sunny;       // the same towards the sun
    float glint;       // between the sun and its mirror image
    float open;        // how much of the sky is seen
    float smoothness;
    bool metal;
};

Surface Look()
{
    Surface s;
    float across = length(place[2].xyz), far = length(place[3].xyz);
    s.normal = place[2].xyz / across;
    s.view = place[3].xyz / far;
    s.facing = max(dot(s.normal, s.view), 0.0);
    s.sunny = place[0].z / across;
    s.glint = 2.0 * dot(s.normal, s.view) * s.sunny - place[0].w / far;
    s.open = min(dot(colour[0].rgb, vec3(0.333)) * doubling, 1.0);
    s.metal = colour[0].a < 0.499;
    s.smoothness = s.metal ? colour[0].a * 2.0 : colour[0].a * 2.0 - 1.0;
    return s;
}

// Pictures store the root of the light, much as the eye sees it. Light adds up only when that is squared.

// Like vertex colours, the stored value may come doubled.
vec3 Light(vec3 stored)
{
    vec3 light = stored * doubling * 0.5;
    return light * light;
}

// The sky, the road that throws the sun back, and the sun, which finds no way into deep corners.
vec3 Daylight(Surface s, float sunny)
{
    float up = s.normal.y * 0.5 + 0.5;
    vec3 sky = ambient * (0.25 + 0.95 * up), road = sunlight * 0.10 * (1.0 - up);
    float lit = 0.5 * (sunny + sqrt(sunny * sunny + 0.03)); // it fades softly where the sun only grazes
    return (sky + road) * s.open + sunlight * lit * smoothstep(0.2, 0.6, s.open);
}

vec3 Mirror(Surface s)
{
    vec3 seen = reflect(-s.view, s.normal);
    vec3 there = texture(stage2, vec2(0.5 + 0.5 * seen.x, 0.5 - 0.5 * seen.y), (1.0 - s.smoothness) * 6.0).rgb;
    there *= there;
    return there * (0.2 + 1.6 * there * there);
}

// Seen straight on, lacquer mirrors little, or colours would fade; seen edge on, it mirrors nearly everything.
float Fresnel(Surface s)
{
    float edge = 2.0 * colour[1].z * pow(1.0 - s.facing, 2.5 * place[3].w);
    return clamp(0.7 * place[2].w + edge, 0.0, 1.0) * colour[1].w;
}

vec3 Sun(Surface s)
{
    float size = exp2(3.0 + 5.6 * s.smoothness);
    return sunlight * shine * pow(max(s.glint, 0.0), size) * smoothstep(0.2, 0.6, s.open) * size * 0.06;
}

vec4 Painted(Surface s, vec3 texel, bool mirrors)
{
    vec3 own = texel * texel;
    vec3 light = own * Daylight(s, s.sunny) * texture(stage1, place[1].xy).rgb * 2.0;
    vec3 gloss = Sun(s);
    if (mirrors)
        gloss += Mirror(s) * mirroring * s.open * s.smoothness * (s.metal ? 1.0 : Fresnel(s));
    if (s.metal)
        return vec4(sqrt(light * 0.30 + own * gloss * 1.9), opacity);
    return vec4(sqrt(light + gloss), opacity);
}

vec4 tex_rad()
{
    return Painted(Look(), texture(stage0, place[0].xy).rgb, false);
}

vec4 tex_rad_shine()
{
    return Painted(Look(), texture(stage0, place[0].xy).rgb, true);
}

// Scratches go down to the dull ground of the paint, and dirt covers them. Both begin where the texture is brightest.
vec4 tex_rad_shine_damage()
{
    Surface s = Look();
    vec3 texel = texture(stage0, place[0].xy).rgb;
    vec2 wear = texture(stage3, place[0].xy * 3.0).rg, spread = vec2(scratches * 0.38, min(grass + gravel, 1.0) * 0.48);
    vec2 worn = smoothstep(vec2(0.0), vec2(0.08, 0.16), wear - 0.95 + spread);
    vec3 soil = (vec3(0.30, 0.27, 0.13) * grass + vec3(0.62, 0.55, 0.44) * gravel) / max(grass + gravel, 0.001);
    texel = mix(mix(texel, vec3(0.36), worn.x * 0.85), soil, worn.y * 0.9);
    s.smoothness *= 1.0 - max(worn.x, worn.y) * 0.9;
    return Painted(s, texel, true);
}

// A lamp shines by itself.
vec4 lamp()
{
    return vec4(texture(stage0, place[0].xy).rgb * lampLevel, lampOpacity);
}

// Leather: light falls on the folds of the normal map.
vec4 tex_normal_map()
{
    Surface s = Look();
    vec4 texel = texture(stage0, place[0].xy);
    vec3 bump = texture(stage3, place[0].xy).xyz * 2.0 - 1.0;
    float sunny = dot(bump, vec3(place[1].zw, s.sunny));
    s.glint += 0.4 * s.facing * (sunny - s.sunny); // the folds break the glint, or it would run along whole limbs
    float sky = clamp(1.0 + 0.9 * (sunny - s.sunny), 0.3, 1.6) * smoothstep(0.3, 1.0, bump.z); // it is where the sun is
    return vec4(sqrt(texel.rgb * texel.rgb * Daylight(s, sunny) * sky + Sun(s) * 0.4), texel.a * opacity);
}

// A ghost is light without a body.
vec4 tex_ghost()
{
    Surface s = Look();
    vec4 texel = texture(stage0, place[0].xy);
    return vec4(mix(vec3(dot(texel.rgb, vec3(0.333))), texel.rgb, 0.5) + sqrt(Mirror(s) * Fresnel(s)), texel.a * opacity);
}

// One sees through the tinted screen, and the sky in it from both sides. The result is that of drawing the glass and then the
// sky over it.
vec4 windscreen()
{
    Surface s = Look();
    s.facing = abs(dot(s.normal, s.view));
    vec4 tint = texture(stage0, place[0].xy);
    float glass = tint.a * opacity, sky = clamp(sqrt(Fresnel(s)) * mirroring, 0.0, 1.0);
    float both = glass + sky - glass * sky;
    return vec4(mix(tint.rgb * Tint(), sqrt(Mirror(s)), sky / max(both, 0.001)), both);
}

vec4 windscreen_reflection()
{
    vec4 glass = windscreen();
    return vec4(glass.rgb + sqrt(Sun(Look())), glass.a);
}
