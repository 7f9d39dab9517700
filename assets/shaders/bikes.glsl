// Bikes, riders and their glass. Register 0 is how much the paint shines, 1 holds the alpha (z) and how much it
// mirrors (w), 2 the ambient and 3 the direct light of the place.
//
// Textures: 0 livery, 1 the light on the track, 2 what is mirrored, 3 damage or a normal map.

// Light of the place, by its register. It comes doubled when vertex colours do.
vec3 Light(int which)
{
    return c[which].rgb * c[31].x * 0.5;
}

vec4 Livery()
{
    vec4 texel = texture(stage0, place[0].xy);
    vec3 light = Tint() * texture(stage1, place[1].xy).rgb * 2.0;
    return vec4(texel.rgb * light + c[0].rgb * colour[1].rgb * Light(3), texel.a * c[1].z);
}

vec3 Mirror()
{
    return texture(stage2, place[2].xy).rgb * c[1].w * colour[1].a;
}

vec4 tex_rad()
{
    return Livery();
}

vec4 tex_rad_shine()
{
    vec4 paint = Livery();
    return vec4(paint.rgb + Mirror(), paint.a);
}

vec4 tex_rad_shine_damage()
{
    vec4 paint = Livery(), damage = texture(stage3, place[3].xy);
    vec3 scratched = damage.rgb * Tint();
    return vec4(mix(paint.rgb + Mirror(), scratched, damage.a), paint.a);
}

// Leather: light falls on the folds of the normal map.
vec4 tex_normal_map()
{
    vec4 texel = texture(stage0, place[0].xy);
    vec3 bump = texture(stage3, place[3].xy).xyz * 2.0 - 1.0;
    float up = sqrt(clamp(1.0 - dot(place[3].zw, place[3].zw), 0.0, 1.0));
    float facing = max(dot(bump, vec3(place[3].zw, up)), 0.0);
    return vec4(texel.rgb * (Light(2) + Light(3) * facing), texel.a * c[1].z);
}

// A ghost is light without a body.
vec4 tex_ghost()
{
    vec4 texel = texture(stage0, place[0].xy);
    vec3 rim = texture(stage2, place[2].xy).rgb * colour[1].a;
    return vec4(mix(vec3(dot(texel.rgb, vec3(0.333))), texel.rgb, 0.5) + rim, texel.a * c[1].z);
}

// One sees through the screen, and the sky in it.
vec4 windscreen()
{
    vec4 tint = texture(stage0, place[0].xy);
    vec3 mirrored = texture(stage2, place[2].xy).rgb;
    float strength = clamp(colour[1].a * c[1].w, 0.0, 1.0);
    return vec4(mix(tint.rgb * Tint(), mirrored, strength), max(tint.a, strength) * c[1].z);
}

vec4 windscreen_reflection()
{
    vec4 glass = windscreen();
    return vec4(glass.rgb + c[0].rgb * colour[1].rgb, glass.a);
}
