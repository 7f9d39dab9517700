// Pixel programs, put together from stages: each texture of a draw has an operation, and each operation is one
// function below. A program that needs more than its stages has a function of its own name in screen.glsl,
// bikes.glsl or water.glsl.
//
// `below` is what the stages before have made. Grey 0.5 in a vertex colour is neutral.

vec3 Tint()
{
    return colour[0].rgb * c[31].x; // 2, or 1 when the colours come doubled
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

// 0e: the wet road. The mirrored scene shows where the road is smooth, that is dark, and shakes with its grain.
vec4 Wet(vec4 below, sampler2D mirror, vec4 at)
{
    float grain = dot(below.rgb, vec3(0.333));
    vec2 there = at.xy / at.w + (grain - 0.3) * vec2(0.01, 0.04);
    float smoothness = clamp(0.75 - grain, 0.15, 0.6);
    return vec4(below.rgb * (1.0 - 0.35 * smoothness) + texture(mirror, there).rgb * smoothness, below.a);
}

// 0f: the dry road against the light.
vec4 Sunny(vec4 below, sampler2D sky, vec4 at)
{
    return vec4(below.rgb + Look(sky, at).rgb * colour[1].rgb * 0.35, below.a);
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
