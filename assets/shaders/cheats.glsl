// Cheats that redraw the finished scene (texture 0).

#define viewTopLeft c[0].xy     // the view's part of the texture
#define viewBottomRight c[0].zw
#define texel c[1].xy
#define seconds c[1].z
#define aspect c[1].w           // of the view, width over height

vec3 Scene(vec2 at)
{
    return texture(stage0, clamp(at, viewTopLeft, viewBottomRight - texel)).rgb;
}

float Brightness(vec3 of)
{
    return dot(of, vec3(0.299, 0.587, 0.114));
}

// How brightness changes to the right and downwards, over a width in texels.
vec2 Slope(vec2 at, float width)
{
    vec2 right = vec2(texel.x, 0.0) * width, down = vec2(0.0, texel.y) * width;
    float a = Brightness(Scene(at - right - down)), b = Brightness(Scene(at - down)),
          c = Brightness(Scene(at + right - down)), d = Brightness(Scene(at - right)),
          e = Brightness(Scene(at + right)), f = Brightness(Scene(at - right + down)),
          g = Brightness(Scene(at + down)), h = Brightness(Scene(at + right + down));
    return vec2(c + 2.0 * e + h - a - 2.0 * d - f, f + 2.0 * g + h - a - 2.0 * b - c) * 0.25;
}

vec3 Saturate(vec3 from, float factor)
{
    return max(mix(vec3(Brightness(from)), from, factor), 0.0);
}

// From 0 to 1 across the view.
vec2 InView()
{
    return (place[0].xy - viewTopLeft) / (viewBottomRight - viewTopLeft);
}
vec2 FromView(vec2 at)
{
    return mix(viewTopLeft, viewBottomRight, at);
}

vec4 Finish(vec3 made)
{
    return vec4(made * Tint(), colour[0].a);
}

// Pencil on paper (texture 1: red holds the strokes, from the ones that come first at 1 to the last at 0).
vec4 cheat_sketch()
{
    vec3 seen = Scene(place[0].xy);
    float strokes = texture(stage1, InView() * vec2(aspect, 1.0) * 3.0).r;
    float line = smoothstep(0.04, 0.22, length(Slope(place[0].xy, 1.0)));
    float shade = smoothstep(-0.12, 0.12, Brightness(seen) * 1.15 - strokes);
    vec3 paper = vec3(0.97, 0.95, 0.9);
    return Finish(paper * mix(0.55, 1.0, shade) * (1.0 - 0.85 * line));
}

// Four loud colours that take turns.
vec4 cheat_pop_video()
{
    const vec3 palette[4] = vec3[](vec3(0.1, 0.0, 0.3), vec3(1.0, 0.1, 0.55), vec3(0.1, 0.85, 0.95),
                                   vec3(1.0, 0.95, 0.2));
    float tone = clamp(Brightness(Scene(place[0].xy)) * 1.3, 0.0, 0.999) * 4.0;
    int turn = int(seconds * 2.0);
    int band = int(tone);
    vec3 made = band == 0 ? palette[0] : palette[1 + (band - 1 + turn) % 3];
    return Finish(made);
}

// Lines of light in the dark.
vec4 cheat_edged()
{
    vec3 seen = Scene(place[0].xy);
    float line = smoothstep(0.03, 0.25, length(Slope(place[0].xy, 1.0)));
    return Finish(seen * 0.15 + Saturate(seen + 0.25, 2.0) * line);
}

// Pressed into metal, lit from the top left.
vec4 cheat_emboss()
{
    vec2 slope = Slope(place[0].xy, 1.0);
    vec3 seen = Scene(place[0].xy);
    return Finish(vec3(0.5 + 1.2 * (slope.x + slope.y)) + 0.15 * (seen - Brightness(seen)));
}

// The colour of the evenest corner around a place: rough surfaces become flat, and edges stay.
vec3 Flattened(vec2 at)
{
    vec3 best = vec3(0.0);
    float least = 1e9;
    for (int corner = 0; corner < 4; ++corner)
    {
        vec2 way = vec2(corner % 2, corner / 2) * 2.0 - 1.0;
        vec3 sum = vec3(0.0), squares = vec3(0.0);
        for (int i = 0; i < 9; ++i)
        {
            vec3 seen = Scene(at + way * vec2(i % 3, i / 3) * 1.5 * texel);
            sum += seen / 9.0;
            squares += seen * seen / 9.0;
        }
        float spread = dot(squares - sum * sum, vec3(1.0));
        if (spread < least)
        {
            least = spread;
            best = sum;
        }
    }
    return best;
}

// Flat colours and ink.
vec4 cheat_toon()
{
    vec3 seen = Flattened(place[0].xy);
    float tone = max(Brightness(seen), 0.01), level = (floor(tone * 5.0) + 0.6) / 5.0;
    float ink = smoothstep(0.12, 0.3, length(Slope(place[0].xy, 1.0)));
    return Finish(Saturate(seen * level / tone, 1.4) * (1.0 - ink));
}

vec4 cheat_grow_colour()
{
    return Finish(Saturate(Scene(place[0].xy), 3.0));
}

vec4 cheat_kill_colour()
{
    return Finish(vec3(Brightness(Scene(place[0].xy))));
}

// Tiles with joints between them.
vec4 cheat_mosaic()
{
    vec2 tiles = vec2(floor(48.0 * aspect), 48.0);
    vec2 at = InView() * tiles, tile = floor(at);
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 16; ++i)
        sum += Scene(FromView((tile + (vec2(i % 4, i / 4) + 0.5) / 4.0) / tiles));
    vec2 inside = abs(at - tile - 0.5);
    float joint = smoothstep(0.38, 0.48, max(inside.x, inside.y));
    return Finish(sum / 16.0 * (1.0 - 0.5 * joint));
}

// Six mirrors around the middle. What lies between two of them sways up and down beside it.
vec4 cheat_kaleidoscope()
{
    const float wedge = 3.14159265 / 3.0;
    vec2 from = (InView() - 0.5) * vec2(aspect, 1.0);
    float angle = mod(atan(from.y, from.x) + seconds * 0.1, wedge);
    angle = min(angle, wedge - angle) + 0.5 * sin(seconds * 0.3);
    vec2 there = vec2(cos(angle), sin(angle)) * length(from) / vec2(aspect, 1.0);
    return Finish(Scene(FromView(0.5 + there)));
}
