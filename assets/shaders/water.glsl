// Water and drops.

#define mirrorLeast c[0].r    // added to what texture 3 says
#define mirrorScale c[1].r
#define sunColour c[3].rgb
#define mirrorBend c[4].xy    // how far waves bend the mirror
#define mirrorChange c[4].z   // and change its strength
#define daylight c[5].rgb
#define glintSpread c[5].w

// Texture 0 is the water itself, 1 how steep its waves are to the east and north, 2 what it mirrors, 3 how much it mirrors
// at which angle.
vec4 water_reflect()
{
    vec3 way = place[3].xyz, light = colour[1].rgb * 2.0 - 1.0;
    float far = length(way);
    vec3 seen = way / far;

    // Three sizes of waves. Far away the small ones melt into a rough surface.
    vec3 left = exp(-far / vec3(25.0, 110.0, 700.0));
    vec2 drift = place[1].zw;
    vec2 slope = texture(stage1, place[1].yx * 2.7 + drift).xy * left.x * 0.13 +
                 texture(stage1, place[1].xy + drift).xy * left.y * 0.2 +
                 texture(stage1, place[1].xy * 0.13 - drift.yx).xy * left.z * 0.16;
    float rough = 0.003 + dot(1.0 - left, vec3(0.004, 0.014, 0.014));

    // One sees the sides of waves that face the viewer.
    vec2 ahead = normalize(seen.xz);
    float tilt = dot(slope, ahead), aside = dot(slope, place[0].zw);
    float facing = clamp(-seen.y + max(tilt, -seen.y * 0.8) * mirrorChange * 2.0 + sqrt(rough) * 0.5, 0.0, 1.0);
    float strength = clamp(mirrorLeast + pow(texture(stage3, vec2(facing, 0.5)).r, 2.0) * mirrorScale * 2.0, 0.0, 1.0);
    vec2 there = place[2].xy / place[2].w + vec2(aside, abs(tilt) + sqrt(rough) * 0.4) * mirrorBend * 0.35;
    vec3 mirrored = texture(stage2, clamp(there, 0.002, 0.998)).rgb;
    vec3 deep = texture(stage0, place[0].xy + slope * 0.1).rgb * Tint() * daylight;

    // A wave flashes where it is just as steep as it takes to throw the sun at the viewer.
    vec3 halfway = light - seen;
    vec2 wanted = slope + halfway.xz / max(halfway.y, 0.01);
    float spread = rough * glintSpread;
    float glint = exp(-dot(wanted, wanted) / (2.0 * spread)) * 0.03 / (spread + 0.004);
    vec3 sun = sunColour * 2.0 * glint * clamp(light.y * 8.0, 0.0, 1.0);
    return vec4(mix(deep, mirrored, strength) + sun, colour[0].a);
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

// A drop on the lens shows the whole scene, small and upside down. Texture 0 is its shape: how it bends (red, green), how
// much light comes through (blue), its outline; 2 is the picture behind. One that fades gets flatter and clear, but never
// so flat that it shows one point of the scene all over, as a disc of a single colour. Films of water that cover much of
// the lens only ripple.
vec4 m3x2()
{
    vec4 shape = texture(stage0, place[0].xy);
    vec2 along = place[0].zw, bend = shape.xy * 2.0 - 1.0;
    bend = vec2(along.y, -along.x) * bend.x + along * bend.y;
    float high = colour[0].a;
    vec2 there = clamp(place[2].xy / place[2].w - bend * vec2(0.16, 0.26) * mix(place[2].z, 1.0, high), 0.01, 0.99);
    return vec4(texture(stage2, there).rgb * mix(1.0, 0.35 + 0.9 * shape.b, high), shape.a * min(high * 4.0, 1.0));
}
