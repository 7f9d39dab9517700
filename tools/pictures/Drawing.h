#pragma once
// Vector drawings: the part of SVG that our pictures need, so that any browser or drawing program shows and
// edits them. Anything else in a drawing stops the work instead of being ignored.
//
//     shapes   path rect circle ellipse line polyline polygon text
//     photos   image, a PNG file of the folder of photographs, in its own proportions
//     order    g defs use (of any element here or in FILE.svg#NAME) clipPath mask
//              switch, which draws the first of its children whose systemLanguage fits, or that has none
//     paints   colours, var(--NAME) of a style sheet or a style around, linearGradient radialGradient pattern
//     words    <text data-word="NAME">SAMPLE</text> says what the variable --NAME holds, if there is one, squeezed into
//              the space of the sample
//     effects  opacity, mix-blend-mode, filter (Effects.h)

#include "Canvas.h"
#include "StyleSheet.h"

#include <filesystem>
#include <memory>
#include <string>

class Drawing
{
public:
    explicit Drawing(const std::filesystem::path& file, const std::filesystem::path& photos = {});
    ~Drawing();

    /// What the drawing itself asks for, in pixels.
    int Width() const { return width; }
    int Height() const { return height; }
    /// Where its <svg> begins.
    int Line() const { return line; }
    /// data-repeats="yes" on the <svg>: it is laid side by side with itself.
    bool Repeats() const { return repeats; }
    /// The whole drawing, stretched over a picture of any size. The language is a code such as "en". The variables
    /// count as those of a style around the drawing.
    Canvas Draw(int width, int height, std::string_view language = "en",
                const Properties& variables = {}) const;

    /// What is filled with one colour, the lowest first, in the drawing's units.
    struct Shape
    {
        std::vector<Polyline> outline;
        bool evenOdd = false;
        Paint colour;
    };
    std::vector<Shape> Shapes(double tolerance) const;
    /// Every file that had a part in it.
    std::vector<std::filesystem::path> Files() const;

private:
    std::unique_ptr<class DrawingFile> file;
    int width = 0, height = 0, line = 0;
    bool repeats = false;
    std::vector<double> view; ///< the part of the drawing's plane that is seen: left, top, width, height
};
