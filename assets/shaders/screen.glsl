// Passes over the whole picture.

// ---- Edges -----------------------------------------------------------------------------------------------------

float Brightness(vec3 light)
{
    return dot(light, vec3(0.299, 0.587, 0.114));
}

float Brightness(sampler2D picture, vec2 at)
{
    return Brightness(textureLod(picture, at, 0.0).rgb);
}

// The scene comes without multisampling. Where an edge runs in steps, this finds both ends of a pixel's step and takes
// as much of the neighbour across the edge as a straight one would cover.
vec3 Smooth(sampler2D picture, vec2 at)
{
    vec2 pixel = 1.0 / vec2(textureSize(picture, 0));
    ivec2 p = ivec2(at / pixel);
    vec3 own = texelFetch(picture, p, 0).rgb;
    float here = Brightness(own);
    float up = Brightness(texelFetch(picture, p - ivec2(0, 1), 0).rgb);
    float down = Brightness(texelFetch(picture, p + ivec2(0, 1), 0).rgb);
    float left = Brightness(texelFetch(picture, p - ivec2(1, 0), 0).rgb);
    float right = Brightness(texelFetch(picture, p + ivec2(1, 0), 0).rgb);
    float high = max(here, max(max(up, down), max(left, right)));
    float contrast = high - min(here, min(min(up, down), min(left, right)));
    if (contrast < max(0.04, 0.12 * high))
        return own;

    float upLeft = Brightness(texelFetch(picture, p - 1, 0).rgb);
    float downRight = Brightness(texelFetch(picture, p + 1, 0).rgb);
    float upRight = Brightness(texelFetch(picture, p + ivec2(1, -1), 0).rgb);
    float downLeft = Brightness(texelFetch(picture, p + ivec2(-1, 1), 0).rgb);
    float level = abs(upLeft + downLeft - 2.0 * left) + 2.0 * abs(up + down - 2.0 * here) +
                  abs(upRight + downRight - 2.0 * right);
    float upright = abs(upLeft + upRight - 2.0 * up) + 2.0 * abs(left + right - 2.0 * here) +
                    abs(downLeft + downRight - 2.0 * down);
    bool isLevel = level >= upright;

    float before = isLevel ? up : left, behind = isLevel ? down : right;
    bool isBefore = abs(before - here) >= abs(behind - here);
    float beyond = isBefore ? before : behind;
    vec2 across = (isLevel ? vec2(0.0, pixel.y) : vec2(pixel.x, 0.0)) * (isBefore ? -1.0 : 1.0);
    vec2 along = isLevel ? vec2(pixel.x, 0.0) : vec2(0.0, pixel.y);
    float border = 0.5 * (here + beyond), change = 0.25 * abs(beyond - here);

    const float strides[5] = float[](1.0, 1.5, 2.0, 4.0, 8.0);
    vec2 ends = vec2(0.0), rises = vec2(0.0);
    for (int side = 0; side < 2; ++side)
        for (int i = 0; i < 5 && abs(rises[side]) < change; ++i)
        {
            ends[side] += strides[i];
            vec2 place = at + 0.5 * across + along * (side == 0 ? -ends[side] : ends[side]);
            rises[side] = Brightness(picture, place) - border;
        }
    bool isFirst = ends[0] < ends[1];
    float rise = isFirst ? rises[0] : rises[1];
    float share = (rise < 0.0) == (here < border) ? 0.0 : 0.5 - min(ends[0], ends[1]) / (ends[0] + ends[1]);

    // Single pixels and hair-thin wires have no such edge, and glitter when they move.
    float around = (2.0 * (up + down + left + right) + upLeft + upRight + downLeft + downRight) / 12.0;
    float lonely = smoothstep(0.0, 1.0, abs(around - here) / contrast);
    return textureLod(picture, at + across * max(share, 0.5 * lonely * lonely), 0.0).rgb;
}

// ---- Bloom -----------------------------------------------------------------------------------------------------

// What is brighter than the threshold (register 0), scaled (1), in its own colour; alpha marks what glows by itself
// (2).
vec4 bloom_extract()
{
    vec4 texel = texture(stage0, place[0].xy);
    float brightness = dot(texel.rgb, vec3(0.299, 0.587, 0.114));
    float glow = max(brightness - c[0].x, 0.0) * c[1].x / max(brightness, 0.001);
    return vec4(texel.rgb * (glow + texel.a * c[2].x), 1.0);
}

// Thirteen places (registers 0 to 12) and their weights (13 to 25).
vec4 bloom_blur()
{
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 13; ++i)
        sum += texture(stage0, place[0].xy + c[i].xy).rgb * c[13 + i].x;
    return vec4(sum, 1.0);
}

// Glow fills up what is missing to full light: bright places keep their colours.
vec4 bloom_combine()
{
    vec3 scene = Smooth(stage0, place[0].xy);
    vec3 glow = clamp(texture(stage1, place[1].xy).rgb * c[0].rgb, 0.0, 1.0);
    return vec4((scene + glow * (1.0 - scene)) * Tint(), colour[0].a);
}

vec4 bloom_combine_grain()
{
    vec4 picture = bloom_combine();
    return Grain(picture, stage2, place[2]);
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
