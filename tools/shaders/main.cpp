// Links: platform
// Writes the game's shader files from the sources in assets/shaders/:
//
//     shaders SOURCES DATA      writes DATA/vshader/*.vso and DATA/pshader/*.pso
//
// A vertex program is vertex.glsl and a call of its family's function. A pixel program is pixel.glsl and one
// call for each stage, unless one of the sources has a function of the program's own name. The graphics driver compiles
// them all: one that it refuses stops the build, with its line.

#include "common/Save.h"
#include "platform/Window.h"
#include "render/ShaderTables.h"
#include "render/TextureStages.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <regex>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string>

namespace fs = std::filesystem;

/// Those read so far. Drivers report lines by their numbers only, so each source has a range of its own.
static std::vector<fs::path> sourceFiles;
constexpr size_t linesOfSource = 100'000;

static std::string ReadText(const fs::path& path)
{
    std::ifstream file(path);
    if (!file)
        throw std::runtime_error("can't read " + path.string());
    std::ostringstream text;
    text << "#line " << sourceFiles.size() * linesOfSource + 1 << '\n' << file.rdbuf();
    sourceFiles.push_back(path);
    return text.str();
}

/// Drivers begin with the line, as in "0:LINE(COLUMN): " or "0(LINE) : ".
static std::string NameSource(const std::string& fault)
{
    static const std::regex place(R"(^\d+[:(](\d+)[^:]*: *)");
    std::smatch found;
    const size_t line = std::regex_search(fault, found, place) ? std::stoul(found[1]) : 0;
    const size_t source = line / linesOfSource;
    if (line == 0 || source >= sourceFiles.size())
        return fault;
    return sourceFiles[source].string() + ":" + std::to_string(line % linesOfSource) + ": " +
           found.suffix().str();
}

static void WriteProgram(const fs::path& path, platform::Shader::Stage stage, const std::string& text)
{
    std::string fault;
    if (!platform::Shader(stage, text, &fault) && !fault.empty())
        throw std::runtime_error(NameSource(fault.substr(0, fault.find('\n'))));
    Save(path, std::as_bytes(std::span(text)));
}

// Vertex programs

/// By ShaderCode.
static constexpr const char* families[] = {
    "",          "Flat",         "Gouraud",  "Grounded",   "Wet",
    "Wet",       "Sunny",        "Sunny",    "Glass",      "Lit",
    "Specular",  "Bike",         "Animated", "Shadow",     "AnimatedShadow",
    "Toon",      "AnimatedToon", "FaceMe",   "WaterTrail", "Droplets",
    "Particles", "Gouraud",      "Bike",     "Water",      "SeaFloor"};

static std::string MakeVertexProgram(const VertexProgramRecord& record, const std::string& source)
{
    const bool isGrounded = record.key.code == SHADER_GROUNDED || record.key.code == SHADER_WET_GROUNDED ||
                            record.key.code == SHADER_SUNNY_GROUNDED;
    std::ostringstream text;
    text << "const int stages = " << int(record.key.stages) << ";\n"
         << "const int grounded = " << (isGrounded ? int(record.key.generated) : -1) << ";\n"
         << source << "\nvoid vertex()\n{\n    " << families[record.key.code] << "();\n"
         << (record.key.fog ? "    Fog();\n" : "") << "}\n";
    return text.str();
}

// Pixel programs

struct Operation
{
    int code;
    const char* first; ///< as the first texture
    const char* later; ///< over the ones below
};
static constexpr Operation operations[] = {
    {0x01, "Texture", "Over"}, {0x02, "", "Multiply"}, {0x03, "", "MultiplyTwice"},
    {0x04, "", "Screen"},      {0x05, "", "Add"},      {0x07, "", "AlphaMultiply"},
    {0x09, "Colour", ""},      {0x0C, "", "Shade"},    {0x0D, "", "Glass"},
    {0x0E, "", "Wet"},         {0x0F, "", "Sunny"},    {0x12, "", "MotionBlur"},
    {0x13, "Texture", ""},     {0x14, "Texture", ""},  {0x15, "", "Particles"},
    {0x16, "Unlit", ""},       {0x18, "", "Grain"},    {0x1C, "Unlit", "EmissiveOver"},
};

static std::string FunctionOf(int stage, int byte)
{
    for (const Operation& operation : operations)
    {
        if (operation.code != (byte & 0x1F))
            continue;
        std::string name = stage == 0 ? operation.first : operation.later;
        if (name == "Over" && byte & STAGE_VERTEX_ALPHA)
            name = "OverByVertex";
        if (name == "Over" && byte & STAGE_CONSTANT)
            name = "OverByRegister";
        if (!name.empty())
            return name;
    }
    throw std::runtime_error("no function for operation " + std::to_string(byte & 0x1F) + " at stage " +
                             std::to_string(stage));
}

static std::string CallStages(uint32_t key)
{
    std::ostringstream calls;
    calls << "    vec4 made = colour[0];\n";
    for (int stage = 0; stage < 4; ++stage)
    {
        const int byte = key >> 8 * stage & (stage == 0 ? 0x7F : 0xFF);
        if (!byte)
            break;
        calls << "    made = " << FunctionOf(stage, byte) << "(" << (stage ? "made, " : "") << "stage"
              << stage << ", place[" << stage << "]);\n";
        if (stage == 0 && byte & STAGE_VERTEX_ALPHA)
            calls << "    made.a *= colour[0].a;\n";
    }
    calls << "    return vec4(made.rgb + onTop, made.a);\n";
    return calls.str();
}

static std::string MakePixelProgram(const PixelProgramRecord& record, const std::string& stages,
                                    const std::vector<std::string>& others)
{
    std::string name = record.name; // fog is added after every program
    if (name.ends_with("_fog"))
        name.erase(name.size() - 4);
    const auto hasFunction = [&](const std::string& source)
    { return source.find("vec4 " + name + "()") != std::string::npos; };

    const auto other = std::find_if(others.begin(), others.end(), hasFunction);
    const bool isOwn = hasFunction(stages) || other != others.end();
    return stages + (other != others.end() ? *other : "") + "\nvec4 pixel()\n{\n" +
           (isOwn ? "    return " + name + "();\n" : CallStages(record.key)) + "}\n";
}

static void MakeAll(const fs::path& sources, const fs::path& data)
{
    const std::string vertex = ReadText(sources / "vertex.glsl"), pixel = ReadText(sources / "pixel.glsl");
    std::vector<std::string> others;
    for (const fs::directory_entry& entry : fs::directory_iterator(sources))
        if (const fs::path& path = entry.path();
            path.extension() == ".glsl" && path.stem() != "vertex" && path.stem() != "pixel")
            others.push_back(ReadText(path));

    std::set<std::string> written; // some programs serve several kinds of draws; the first one shapes them
    for (const VertexProgramRecord& record : vertexPrograms)
        if (written.insert(record.name).second)
            WriteProgram(data / "vshader" / (std::string(record.name) + ".vso"),
                         platform::Shader::Stage::Vertex, MakeVertexProgram(record, vertex));
    written.clear();
    for (const PixelProgramRecord& record : pixelPrograms)
        if (written.insert(record.name).second)
            WriteProgram(data / "pshader" / (std::string(record.name) + ".pso"),
                         platform::Shader::Stage::Pixel, MakePixelProgram(record, pixel, others));
}

int main(int argumentCount, char** arguments)
{
    if (argumentCount != 3)
    {
        std::cerr << "shaders SOURCES DATA\n";
        return 2;
    }
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    if (!platform::OpenWindow("shaders") || !platform::SetGraphicsMode({}))
        std::cerr << "shaders: not checked, since there is no graphics driver\n";
    try
    {
        MakeAll(arguments[1], arguments[2]);
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
