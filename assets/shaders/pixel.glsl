// Pixel programs, put together from stages: each texture of a draw has an operation, and each operation is one
// function below. A program that needs more than its stages has a function of its own name in screen.glsl,
// bikes.glsl, particles.glsl or water.glsl.
//
// `below` is what the earlier stages have made. Grey 0.5 in a vertex colour is neutral.

vec3 onTop = vec3(0.0); // light that later stages neither dim nor hide

#define doubling c[31].x // 2, or 1 when vertex colours come doubled

vec3 Tint()
{
    return colour[0].rgb * doubling;
}

vec4 Look(sampler2D picture, vec4 at)
{
    return texture(picture, at.xy);
}

// 01: the first texture, under the vertex colour.
vec4 Texture(sampler2D picture, vec4 at)
{
    vec4 texel = Look(picture, at);
    return vec4(texel.rgb * Tint(), texel.a);
}

// 01 later: laid over, where it is not transparent.
vec4 Over(vec4 below, sampler2D picture, vec4 at)
{
    vec4 texel = Look(picture, at);
    return vec4(mix(below.rgb, texel.rgb * Tint(), texel.a), below.a);
}

// 21 later: the same, as far as the vertex alpha allows.
vec4 OverByVertex(vec4 below, sampler2D picture, vec4 at)
{
    vec4 texel = Look(picture, at);
    return vec4(mix(below.rgb, texel.rgb * Tint(), texel.a * colour[0].a), below.a);
}

// 41 later: the same by register 0.
vec4 OverByRegister(vec4 below, sampler2D picture, vec4 at)
{
    vec4 texel = Look(picture, at);
    return vec4(mix(below.rgb, texel.rgb * Tint(), texel.a * c[0].a), below.a);
}

// 02
vec4 Multiply(vec4 below, sampler2D picture, vec4 at)
{
    return vec4(below.rgb * Look(picture, at).rgb, below.a);
}

// 03: grey leaves the picture as it is, white doubles it.
vec4 MultiplyTwice(vec4 below, sampler2D picture, vec4 at)
{
    return vec4(below.rgb * Look(picture, at).rgb * 2.0, below.a);
}

// 04: like two projectors on one wall.
vec4 Screen(vec4 below, sampler2D picture, vec4 at)
{
    vec4 texel = Look(picture, at);
    return vec4(below.rgb * (1.0 - texel.rgb) + texel.rgb * Tint() * texel.a, below.a);
}

// 05
vec4 Add(vec4 below, sampler2D picture, vec4 at)
{
    vec4 texel = Look(picture, at);
    return vec4(below.rgb + texel.rgb * Tint() * texel.a, below.a);
}

// 07: dims by alpha, then adds.
vec4 AlphaMultiply(vec4 below, sampler2D picture, vec4 at)
{
    vec4 texel = Look(picture, at);
    return vec4(below.rgb * (1.0 - texel.a) + texel.rgb * Tint(), below.a);
}

// 0c: the shadows that were painted onto the track.
vec4 Shade(vec4 below, sampler2D picture, vec4 at)
{
    return Multiply(below, picture, at);
}

// 0d: what a window mirrors. The more it mirrors, the less one sees through.
vec4 Glass(vec4 below, sampler2D picture, vec4 at)
{
    vec3 mirrored = Look(picture, at).rgb;
    return vec4(mix(below.rgb, mirrored, 0.35), below.a);
}

// Soft spots, about one in each unit, from 0 to 1.
float Spots(vec2 at)
{
    vec2 corner = floor(at), inside = at - corner, soft = inside * inside * (3.0 - 2.0 * inside);
    vec4 chance = fract(sin(vec4(0.0, 1.0, 57.0, 58.0) + corner.x + corner.y * 57.0) * 4375.85);
    return mix(mix(chance.x, chance.y, soft.x), mix(chance.z, chance.w, soft.x), soft.y);
}

// 0e: the wet road. Place 0 also holds where on the ground it is (zw), place 1 how far the viewer is above it (z) and how
// long his lens is (w). Water stands in the hollows and mirrors like glass; elsewhere the grain draws lights out towards the
// viewer. A long lens looks so closely that rain ruffles the water, too: it sees colours, and no outlines.
vec4 Wet(vec4 below, sampler2D mirror, vec4 at)
{
    vec2 ground = place[0].zw;
    float hollow = Spots(ground * 0.13) * 0.65 + Spots(ground * 0.47) * 0.35, ruffled = smoothstep(2.0, 8.0, at.w);
    float grain = dot(below.rgb, vec3(0.333)), smoothness = smoothstep(0.5, 0.75, hollow) * (1.0 - 0.6 * ruffled);
    float facing = clamp(at.z * gl_FragCoord.w, 0.0, 1.0), edge = 1.0 - facing;

    vec2 there = at.xy * gl_FragCoord.w * 0.5 + (grain - 0.3) * vec2(0.012, 0.03) * (1.0 - smoothness);
    float drawn = mix(0.05, 0.004, smoothness);
    float chance = fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(0.06711, 0.005837)))); // or one sees each copy
    vec3 seen = texture(mirror, there).rgb * 0.3;
    for (int i = 1; i <= 4; ++i)
    {
        float far = float(i) - ruffled * chance, side = ruffled * 0.006 * float(i % 2 == 0 ? -i : i);
        seen += texture(mirror, there + vec2(side, drawn * far * far * 0.3)).rgb * 0.1 +
                texture(mirror, there - vec2(side, drawn * far * far * 0.2)).rgb * 0.075;
    }
    // By night lamps are brighter than any picture of them; by day the sky isn't. The haze tells which it is.
    float day = smoothstep(0.2, 0.7, ending[0].g);
    seen *= mix(0.8 + dot(seen, vec3(0.5)), 0.95, day);
    onTop = seen * mix(0.45, 0.8, smoothness) * (0.12 + 0.88 * edge * edge * edge * edge) * (1.0 - 0.4 * ruffled);
    return vec4(below.rgb * (0.7 - 0.25 * smoothness), below.a);
}

// 0f: the dry road against the light. Alpha says how much it shines: by night more. Rough asphalt mirrors no outlines;
// the light map after this stage gives the shine the colours of the lamps and signs beside it.
vec4 Sunny(vec4 below, sampler2D sky, vec4 at)
{
    vec3 seen = normalize(at.xyz);
    float glance = pow(1.0 - abs(seen.y), 4.0);
    // The picture goes half around and back again. No street leads to where it turns, or both its sides would be the same.
    float around = abs(atan(seen.x + seen.z, seen.z - seen.x)) / 3.14159;
    vec4 light = textureLod(sky, vec2(around, 0.5 - 0.5 * abs(seen.y)), 4.0);
    vec3 shine = light.rgb * (light.a * glance * (0.8 + 3.0 * min(below.g, 0.5)));
    const float most = 0.35; // or a long lens would show a white road
    return vec4(mix(below.rgb, vec3(1.0), most * tanh(shine / most)), below.a);
}

// 10, 16, 19 and 1c: as it is, whatever the light.
vec4 Unlit(sampler2D picture, vec4 at)
{
    return Look(picture, at);
}

// 1c later, and 3c: lamps and lit windows over a surface.
vec4 EmissiveOver(vec4 below, sampler2D picture, vec4 at)
{
    vec4 texel = Look(picture, at);
    return vec4(mix(below.rgb, texel.rgb, texel.a * colour[0].a), below.a);
}

// 09: the colour alone; nothing shows through.
vec4 Colour(sampler2D picture, vec4 at)
{
    return vec4(Look(picture, at).rgb * Tint(), 1.0);
}

// 12: the frame before, by what the vertex alpha leaves.
vec4 MotionBlur(vec4 below, sampler2D before, vec4 at)
{
    return vec4(mix(Look(before, at).rgb, below.rgb, colour[0].a), 1.0);
}

// 15: a layer of particles that was drawn on its own.
vec4 Particles(vec4 below, sampler2D layer, vec4 at)
{
    vec4 texel = Look(layer, at);
    return vec4(below.rgb * (1.0 - texel.a) + texel.rgb, below.a);
}

// 18: film grain, grey being neutral. Register 2 says how much it multiplies, 3 how much it adds.
vec4 Grain(vec4 below, sampler2D grain, vec4 at)
{
    vec3 texel = Look(grain, at).rgb;
    return vec4(below.rgb * (texel * 2.0 * c[2].rgb + c[2].a) + (texel - 0.5) * c[3].rgb, below.a);
}

// One or two textures for draws that name no program of their own, one texture after the other. Register 30: which
// place the first one is looked up at, whether the vertex colour counts, whose alpha does (1 the texture's, 2 the
// vertex's, 3 both), and by how much the second one is multiplied (0: there is none).
vec4 combiner()
{
    int first = int(c[30].x);
    vec4 texel = Look(stage0, place[first]);
    vec3 made = texel.rgb * (c[30].y != 0.0 ? Tint() : vec3(1.0));
    if (c[30].w != 0.0)
        made *= Look(stage1, place[first + 1]).rgb * c[30].w;
    int alphas = int(c[30].z);
    return vec4(made, ((alphas & 1) != 0 ? texel.a : 1.0) * ((alphas & 2) != 0 ? colour[0].a : 1.0));
}
