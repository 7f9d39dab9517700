// Passes over the whole picture.

// ---- Speed -----------------------------------------------------------------------------------------------------

#define endless c[28].x  // the depth of what is endlessly far away
#define approach c[28].y // times (endless - depth): what share of its distance from `ahead` a thing moves in a frame
#define hasSamples c[28].z
#define ahead c[29].xy   // where the camera flies to
#define smearing c[29].z // how far things beside its path move in a frame

// How much of its distance from `ahead` the thing that is seen there moves in a frame.
float Approach(vec2 there, vec2 size)
{
    ivec2 pixel = ivec2(there * size);
    float depth = hasSamples != 0.0 ? texelFetch(depthSamples, pixel, 0).r : texelFetch(depths, pixel, 0).r;
    return (endless - depth) * approach;
}

// The finished scene. Things beside the camera's path are smeared over what is far behind them; that stays sharp, as do
// the road below and whoever rides along.
vec3 DrawnOut()
{
    vec2 at = place[0].xy;
    vec3 own = texture(stage0, at).rgb;
    vec2 size = vec2(textureSize(stage0, 0)), away = at - ahead, far = away * vec2(size.x / size.y, 1.0);
    float beside = smoothstep(-0.45, -0.2, -far.y / max(abs(far.x), 0.001));
    float most = length(far) * smearing * beside;
    if (length(away * size) * most < 1.0)
        return own;
    float chance = fract(52.9829 * fract(dot(gl_FragCoord.xy, vec2(0.06711, 0.00584))));
    float comes = Approach(at, size), farthest = comes;
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 8; ++i)
    {
        float share = most * (float(i) + chance) / 8.0;
        vec2 there = at - away * share;
        float near = Approach(there, size);
        if (max(comes, near) < share)
            continue;
        farthest = max(farthest, near);
        sum += texture(stage0, there).rgb - own;
    }
    float passed = clamp(ceil(farthest / most * 8.0 - chance), 1.0, 8.0);
    return own + sum / passed;
}

vec4 speed()
{
    return vec4(DrawnOut() * Tint(), colour[0].a);
}

vec4 speed_grain()
{
    return Grain(speed(), stage1, place[1]);
}

// ---- Bloom -----------------------------------------------------------------------------------------------------

#define threshold c[0].x
#define brightScale c[1].x
#define alphaScale c[2].x

// What is brighter than the threshold in its own colour; alpha marks what glows by itself.
vec4 bloom_extract()
{
    vec4 texel = texture(stage0, place[0].xy);
    float brightness = dot(texel.rgb, vec3(0.299, 0.587, 0.114));
    float glow = max(brightness - threshold, 0.0) * brightScale / max(brightness, 0.001);
    return vec4(texel.rgb * (glow + texel.a * alphaScale), 1.0);
}

#define tapPlace(i) c[i].xy
#define tapWeight(i) c[13 + i].x

vec4 bloom_blur()
{
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 13; ++i)
        sum += texture(stage0, place[0].xy + tapPlace(i)).rgb * tapWeight(i);
    return vec4(sum, 1.0);
}

#define glowScale c[0].rgb // it is stored darker than it is

// Glow fills up what is missing to full light: bright places keep their colours.
vec4 BelowGlow(vec3 scene)
{
    vec3 glow = clamp(texture(stage1, place[1].xy).rgb * glowScale, 0.0, 1.0);
    return vec4((scene + glow * (1.0 - scene)) * Tint(), colour[0].a);
}

vec4 bloom_combine()
{
    return BelowGlow(texture(stage0, place[0].xy).rgb);
}

vec4 bloom_combine_grain()
{
    return Grain(bloom_combine(), stage2, place[2]);
}

vec4 speed_glow()
{
    return BelowGlow(DrawnOut());
}

vec4 speed_glow_grain()
{
    return Grain(speed_glow(), stage2, place[2]);
}

vec4 glow_extract()
{
    vec4 texel = texture(stage0, place[0].xy);
    return vec4(texel.rgb * texel.a, 1.0);
}

vec4 add_glow()
{
    return vec4(texture(stage0, place[0].xy).rgb + texture(stage1, place[1].xy).rgb, 1.0);
}

vec4 add_glow_and_grain()
{
    return Grain(add_glow(), stage2, place[2]);
}

// ---- Averages --------------------------------------------------------------------------------------------------

vec4 average()
{
    return (texture(stage0, place[0].xy) + texture(stage1, place[1].xy) + texture(stage2, place[2].xy) +
            texture(stage3, place[3].xy)) * 0.25;
}

// The vertex colour holds the weights.
vec4 weighted_average()
{
    return texture(stage0, place[0].xy) * colour[0].r + texture(stage1, place[1].xy) * colour[0].g +
           texture(stage2, place[2].xy) * colour[0].b + texture(stage3, place[3].xy) * colour[0].a;
}

vec4 depth_of_field()
{
    return weighted_average();
}

// The road's grain under a fast camera. Two pictures of it, blurred along neighbouring directions, and the sharp one
// twice; vertex alpha leads from the first to the second, red to the sharp ones.
vec4 detailblur()
{
    vec4 blurred = mix(texture(stage0, place[0].xy), texture(stage1, place[1].xy), colour[0].a);
    vec4 plain = (texture(stage2, place[2].xy) + texture(stage3, place[3].xy)) * 0.5;
    return mix(blurred, plain, colour[0].r) * c[0];
}

// ---- Others ----------------------------------------------------------------------------------------------------

// The sky moves between two pictures.
vec4 sky()
{
    vec4 near = texture(stage0, place[0].xy), far = texture(stage1, place[1].xy);
    return vec4(mix(near.rgb, far.rgb, far.a) * Tint(), 1.0);
}

vec4 raidtween()
{
    return texture(stage0, place[0].xy);
}

// Light from a picture of directions; the vertex colour is the light's.
vec4 dot3()
{
    vec4 texel = texture(stage0, place[0].xy);
    vec3 bump = texture(stage1, place[1].xy).xyz * 2.0 - 1.0;
    return vec4(texel.rgb * max(dot(bump, colour[0].rgb * 2.0 - 1.0), 0.0) * 2.0, texel.a * colour[0].a);
}

// The finished scene: tinted by the vertex colour, its alpha laying it over the frame before.
vec4 tex_gouraudalpha_rgb()
{
    return vec4(texture(stage0, place[0].xy).rgb * Tint(), colour[0].a);
}

vec4 tex_grain()
{
    return Grain(tex_gouraudalpha_rgb(), stage1, place[1]);
}
