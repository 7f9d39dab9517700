#include "Typeface.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H
#include FT_OUTLINE_H

#include <stdexcept>

struct Typeface::Files
{
    FT_Library library = nullptr;
    std::vector<FT_Face> faces;
};

static void SetStyle(FT_Face face, const TypefaceStyle& style)
{
    FT_MM_Var* variation = nullptr;
    if (FT_Get_MM_Var(face, &variation))
        return; // it comes in one style only
    std::vector<FT_Fixed> values;
    for (FT_UInt i = 0; i < variation->num_axis; ++i)
    {
        const FT_Var_Axis& axis = variation->axis[i];
        const double wanted = axis.tag == FT_MAKE_TAG('w', 'g', 'h', 't')   ? style.weight
                              : axis.tag == FT_MAKE_TAG('w', 'd', 't', 'h') ? style.width
                                                                            : double(axis.def) / 65536;
        values.push_back(FT_Fixed(wanted * 65536));
    }
    FT_Set_Var_Design_Coordinates(face, FT_UInt(values.size()), values.data());
    FT_Done_MM_Var(face->glyph->library, variation);
}

Typeface::Typeface(std::span<const std::filesystem::path> paths, const TypefaceStyle& style)
    : files(std::make_unique<Files>())
{
    FT_Init_FreeType(&files->library);
    for (const std::filesystem::path& path : paths)
    {
        FT_Face face;
        if (FT_New_Face(files->library, path.c_str(), 0, &face))
            throw std::runtime_error("the font file " + path.string() + " can't be read");
        SetStyle(face, style);
        files->faces.push_back(face);
    }
}

Typeface::~Typeface()
{
    FT_Done_FreeType(files->library);
}

bool Typeface::Has(char32_t code) const
{
    for (const FT_Face face : files->faces)
        if (FT_Get_Char_Index(face, code))
            return true;
    return false;
}

namespace
{
struct OutlineReader
{
    Path& path;
    double unit;
    Point last{};

    Point At(const FT_Vector* v) { return {double(v->x) * unit, -double(v->y) * unit}; }

    static int Move(const FT_Vector* to, void* user)
    {
        auto& self = *static_cast<OutlineReader*>(user);
        self.path.Close();
        self.path.MoveTo(self.last = self.At(to));
        return 0;
    }
    static int Line(const FT_Vector* to, void* user)
    {
        auto& self = *static_cast<OutlineReader*>(user);
        self.path.LineTo(self.last = self.At(to));
        return 0;
    }
    static int Conic(const FT_Vector* control, const FT_Vector* to, void* user)
    {
        auto& self = *static_cast<OutlineReader*>(user);
        const Point c = self.At(control), end = self.At(to);
        self.path.CurveTo(self.last + (c - self.last) * (2 / 3.0), end + (c - end) * (2 / 3.0), end);
        self.last = end;
        return 0;
    }
    static int Cubic(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* user)
    {
        auto& self = *static_cast<OutlineReader*>(user);
        self.path.CurveTo(self.At(control1), self.At(control2), self.last = self.At(to));
        return 0;
    }
};
}

Typeface::Letter Typeface::GetLetter(char32_t code) const
{
    Letter letter;
    for (const FT_Face face : files->faces)
    {
        const FT_UInt glyph = FT_Get_Char_Index(face, code);
        if (!glyph || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE))
            continue;
        const double unit = 1.0 / face->units_per_EM;
        const FT_Outline_Funcs readers{
            OutlineReader::Move, OutlineReader::Line, OutlineReader::Conic, OutlineReader::Cubic, 0, 0};
        OutlineReader reader{letter.outline, unit};
        FT_Outline_Decompose(&face->glyph->outline, &readers, &reader);
        letter.outline.Close();
        letter.advance = double(face->glyph->metrics.horiAdvance) * unit;
        break;
    }
    return letter;
}
