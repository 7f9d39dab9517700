// Water and drops.

// Texture 0 is the water itself, 1 its waves, 2 what it mirrors, 3 how much it mirrors at which angle. Register 0
// and 1 are the bias and scale of that, 3 the sun.
vec4 water_reflect()
{
    vec2 wave = texture(stage1, place[1].xy).xy;
    vec4 deep = texture(stage0, place[0].xy + wave * 0.02);
    vec3 mirrored = texture(stage2, place[2].xy / place[2].w + wave * 0.03).rgb;
    float angle = texture(stage3, vec2(clamp(colour[1].a + wave.x * 0.25, 0.0, 1.0), 0.5)).r;
    float strength = clamp(c[0].r + angle * c[1].r * 2.0, 0.0, 1.0);
    vec3 glint = c[3].rgb * 2.0 * colour[1].rgb * clamp(1.0 + wave.y * 4.0, 0.0, 2.0);
    return vec4(mix(deep.rgb * Tint(), mirrored, strength) + glint, colour[0].a);
}

vec4 water_bloom()
{
    return water_reflect();
}

// The floor sinks into the murk with the depth of the water.
vec4 sea_floor()
{
    vec4 texel = texture(stage0, place[0].xy);
    vec4 detail = texture(stage1, place[1].xy);
    return vec4(texel.rgb * detail.rgb * 2.0 * Tint(), texel.a * colour[1].r);
}

// A drop on the lens. Texture 0 is its shape, a normal map whose alpha is its outline; 2 is the picture behind.
vec4 m3x2()
{
    vec4 shape = texture(stage0, place[0].xy);
    vec2 along = place[0].zw, bend = shape.xy * 2.0 - 1.0;
    bend = vec2(along.y, -along.x) * bend.x + along * bend.y;
    vec2 there = place[2].xy / place[2].w - bend * 0.06 * colour[0].a;
    return vec4(texture(stage2, there).rgb * Tint(), shape.a);
}
