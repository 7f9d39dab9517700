// Shader programs: two halves, linked when a draw first pairs them.

#include "platform/GraphicsShaders.h"

#include "platform/Gl.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace platform
{
// What every vertex program may name, and the ending that they all share: points become squares, pixel
// centres move from whole numbers to halves, the picture is turned upside down (its first row in memory is
// the top), and depth 0 to 1 becomes -1 to 1.
static constexpr char vertexPreamble[] = R"(#version 330 core
layout(location = 0) in vec4 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec4 inColour;
layout(location = 3) in vec4 inBlendWeight;
layout(location = 4) in vec4 inTangent;
layout(location = 5) in vec4 inTexture[4];
uniform vec4 vertexConstants[96];
uniform vec4 screens[2];
#define screen screens[0]      // half a pixel in x and y; for points the size of a pixel, else 0
#define smoothEdges screens[1] // not 0: pixels have several samples
#define c vertexConstants

vec4 position = vec4(0.0, 0.0, 0.0, 1.0); // in clip space
float pointSize = 1.0;                    // pixels
out vec4 colour[2];
out float fog; // 1 is clear; beyond 0 to 1 it goes on, so that large shapes get theirs pixel by pixel
out vec4 place[4];
invariant gl_Position; // what is drawn again by another program, such as a lamp's glare, lies exactly where it was
#line 1
)";
static constexpr char vertexEnding[] = R"(
void main()
{
    colour = vec4[2](vec4(1.0), vec4(0.0));
    fog = 1.0;
    place = vec4[4](vec4(0.0), vec4(0.0), vec4(0.0), vec4(0.0));
    vertex();
    colour[0] = clamp(colour[0], 0.0, 1.0);
    colour[1] = clamp(colour[1], 0.0, 1.0);
    vec2 at = position.xy;
    vec2 halfPixel = screen.xy;
    if (smoothEdges.x != 0.0) // a picture that begins at the screen's edge covers all samples of its first row and column
        halfPixel *= vec2(greaterThan(vec2(at.x, -at.y), vec2(-position.w)));
    if (screen.z != 0.0)
    {
        vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
        at += (corner * 2.0 - 1.0) * vec2(screen.z, -screen.w) * pointSize * position.w;
        place[0] = vec4(corner, 0.0, 1.0);
    }
    gl_Position = vec4(at.x + position.w * halfPixel.x, position.w * halfPixel.y - at.y,
                       2.0 * position.z - position.w, position.w);
}
)";

// The same for pixel programs. The ending tests alpha, adds highlights, then lays fog over the colour.
static constexpr char pixelPreamble[] = R"(#version 330 core
in vec4 colour[2];
in float fog;
in vec4 place[4];
uniform sampler2D stage0, stage1, stage2, stage3;
uniform sampler2D depths; // the draw's depth buffer, or, where its pixels have samples:
uniform sampler2DMS depthSamples;
uniform vec4 pixelConstants[32];
uniform vec4 ending[2]; // fog colour, fog on; alpha from, alpha below, highlights on, alpha covers samples
#define c pixelConstants

out vec4 result;
#line 1
)";
static constexpr char pixelTest[] = R"(
void test(inout float alpha)
{
    float level = alpha * 255.0;
    if (ending[1].w != 0.0) // the edge of a leaf takes a pixel's width
    {
        alpha = clamp((level - ending[1].x) / max(fwidth(level), 1.0) + 0.5, 0.0, 1.0);
        if (alpha == 0.0)
            discard;
        return;
    }
    level = floor(level + 0.5);
    if (level < ending[1].x || level >= ending[1].y)
        discard;
}
)";
static constexpr char pixelNoTest[] = R"(
void test(inout float alpha) {}
)";
static constexpr char pixelEnding[] = R"(
void main()
{
    result = clamp(pixel(), 0.0, 1.0);
    test(result.a);
    result.rgb = min(result.rgb + colour[1].rgb * ending[1].z, 1.0);
    result.rgb = mix(ending[0].rgb, result.rgb, ending[0].a != 0.0 ? clamp(fog, 0.0, 1.0) : 1.0);
}
)";

/// 0 when the text has faults.
static GLuint Compile(GLenum kind, std::initializer_list<std::string_view> parts, std::string* error)
{
    std::vector<const char*> texts;
    std::vector<GLint> lengths;
    for (const std::string_view part : parts)
    {
        texts.push_back(part.data());
        lengths.push_back(GLint(part.size()));
    }
    const GLuint name = glCreateShader(kind);
    glShaderSource(name, GLsizei(texts.size()), texts.data(), lengths.data());
    glCompileShader(name);
    GLint compiled = 0;
    glGetShaderiv(name, GL_COMPILE_STATUS, &compiled);
    if (compiled)
        return name;
    char log[2048] = "";
    glGetShaderInfoLog(name, sizeof log, nullptr, log);
    if (error)
        *error = log;
    glDeleteShader(name);
    return 0;
}

Shader::Shader(Stage stage, std::string_view text, std::string* error)
{
    if (!ContextIsOpen())
        return;
    if (stage == Stage::Vertex)
        name = Compile(GL_VERTEX_SHADER, {vertexPreamble, text, vertexEnding}, error);
    else if ((name = Compile(GL_FRAGMENT_SHADER, {pixelPreamble, text, pixelTest, pixelEnding}, error)))
        nameWithoutTest = Compile(GL_FRAGMENT_SHADER, {pixelPreamble, text, pixelNoTest, pixelEnding}, error);
    if (name)
        serial = NextSerial();
}

Shader& Shader::operator=(Shader&& other) noexcept
{
    std::swap(name, other.name);
    std::swap(nameWithoutTest, other.nameWithoutTest);
    std::swap(serial, other.serial);
    return *this;
}

Shader::~Shader()
{
    if (!name || !ContextIsOpen())
        return;
    ForgetShader(serial);
    glDeleteShader(name);
    glDeleteShader(nameWithoutTest); // 0 is ignored
}

// Registers. Programs keep uniforms of their own, so each one remembers which state of the registers it has.

struct Registers
{
    float values[VertexConstantCount * 4] = {};
    uint32_t version = 1;

    void Set(int first, std::span<const float> from, int count)
    {
        if (first < 0 || first * 4 + int(from.size()) > count * 4 ||
            std::memcmp(values + first * 4, from.data(), from.size_bytes()) == 0)
            return;
        std::memcpy(values + first * 4, from.data(), from.size_bytes());
        ++version;
    }
};
static Registers vertexRegisters, pixelRegisters, screenRegisters, endingRegisters;

void SetVertexConstants(int first, std::span<const float> values)
{
    vertexRegisters.Set(first, values, VertexConstantCount);
}
void SetPixelConstants(int first, std::span<const float> values)
{
    pixelRegisters.Set(first, values, PixelConstantCount);
}
void SetScreenConstants(const float (&values)[8])
{
    screenRegisters.Set(0, values, 2);
}
void SetEndingConstants(const float (&values)[8])
{
    endingRegisters.Set(0, values, 2);
}

// Programs

struct Uniforms
{
    const Registers* source = nullptr;
    GLint location = -1;
    GLsizei count = 0; ///< registers that the program reads, from the first one
    uint32_t version = 0;
};

struct Program
{
    uint32_t vertexSerial = 0, pixelSerial = 0;
    bool alphaTest = false;
    GLuint name = 0;
    std::string refusal; ///< why the driver won't link it; empty when it works
    Uniforms uniforms[4];
};

static std::vector<Program>& Programs()
{
    static auto& programs = *new std::vector<Program>; // outlives every static shader
    return programs;
}
static size_t current = size_t(-1);

/// Arrays are to be named with their "[0]": drivers needn't know them without it.
static Uniforms FindUniforms(GLuint program, const char* name, const Registers& source)
{
    Uniforms uniforms{.source = &source};
    GLuint index = GL_INVALID_INDEX;
    glGetUniformIndices(program, 1, &name, &index);
    if (index == GL_INVALID_INDEX)
        return uniforms;
    glGetActiveUniformsiv(program, 1, &index, GL_UNIFORM_SIZE, &uniforms.count);
    uniforms.location = glGetUniformLocation(program, name);
    return uniforms;
}

static void Link(const Shader& vertex, const Shader& pixel, bool alphaTest)
{
    const GLuint pixelName = alphaTest ? ShaderAccess::Name(pixel) : ShaderAccess::NameWithoutTest(pixel);
    Program program;
    program.alphaTest = alphaTest;
    program.vertexSerial = ShaderAccess::Serial(vertex);
    program.pixelSerial = ShaderAccess::Serial(pixel);
    program.name = glCreateProgram();
    glAttachShader(program.name, ShaderAccess::Name(vertex));
    glAttachShader(program.name, pixelName);
    glLinkProgram(program.name);
    glDetachShader(program.name, ShaderAccess::Name(vertex));
    glDetachShader(program.name, pixelName);
    GLint linked = 0;
    glGetProgramiv(program.name, GL_LINK_STATUS, &linked);
    if (!linked)
    {
        char log[2048] = "";
        glGetProgramInfoLog(program.name, sizeof log, nullptr, log);
        program.refusal = *log ? log : "no reason given";
        ++graphicsCounters.programsRefused;
    }
    glUseProgram(program.name);
    const char* const units[] = {"stage0", "stage1", "stage2", "stage3", "depths", "depthSamples"};
    for (int i = 0; i < TextureStages + 2; ++i)
        glUniform1i(glGetUniformLocation(program.name, units[i]), i);
    program.uniforms[0] = FindUniforms(program.name, "vertexConstants[0]", vertexRegisters);
    program.uniforms[1] = FindUniforms(program.name, "pixelConstants[0]", pixelRegisters);
    program.uniforms[2] = FindUniforms(program.name, "screens[0]", screenRegisters);
    program.uniforms[3] = FindUniforms(program.name, "ending[0]", endingRegisters);
    Programs().push_back(program);
    ++graphicsCounters.programsLinked;
}

/// Makes the pair current. It is linked first if it was never used before.
static Program& SelectProgram(const Shader& vertex, const Shader& pixel, bool alphaTest)
{
    std::vector<Program>& programs = Programs();
    const auto isWanted = [&](const Program& program)
    {
        return program.vertexSerial == ShaderAccess::Serial(vertex) &&
               program.pixelSerial == ShaderAccess::Serial(pixel) && program.alphaTest == alphaTest;
    };
    if (current < programs.size() && isWanted(programs[current]))
        return programs[current];
    const auto found = std::find_if(programs.begin(), programs.end(), isWanted);
    current = size_t(found - programs.begin());
    if (found == programs.end())
        Link(vertex, pixel, alphaTest);
    else
        Send(glUseProgram, programs[current].name);
    return programs[current];
}

std::string PrepareProgram(const Shader& vertex, const Shader& pixel, bool alphaTest)
{
    return vertex && pixel ? SelectProgram(vertex, pixel, alphaTest).refusal : std::string();
}

bool UseProgram(const Shader& vertex, const Shader& pixel, bool alphaTest)
{
    Program& program = SelectProgram(vertex, pixel, alphaTest);
    if (!program.refusal.empty())
        return false;
    for (Uniforms& uniforms : program.uniforms)
        if (uniforms.count && uniforms.version != uniforms.source->version)
        {
            Send(glUniform4fv, uniforms.location, uniforms.count, uniforms.source->values);
            uniforms.version = uniforms.source->version;
        }
    return true;
}

void ForgetShader(uint32_t serial)
{
    std::erase_if(Programs(),
                  [&](const Program& program)
                  {
                      const bool gone = program.vertexSerial == serial || program.pixelSerial == serial;
                      if (gone)
                          glDeleteProgram(program.name);
                      return gone;
                  });
    current = size_t(-1);
}

void ForgetPrograms()
{
    Programs().clear();
    current = size_t(-1);
}
}
