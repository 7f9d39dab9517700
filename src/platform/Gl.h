#pragma once
// Inside the platform layer: the OpenGL context and what the files of the graphics device share.

#include "platform/Graphics.h"

#include <epoxy/gl.h>

#include <utility>

namespace platform
{
/// Makes the context in the open window, once. False when the machine can't.
bool OpenContext();
bool ContextIsOpen();
void CloseContext();
/// There is no card: the machine's processor draws.
bool DrawsInSoftware();

/// Calls the driver on behalf of a draw and counts it.
template <class Function, class... Arguments>
void Send(Function function, Arguments... arguments)
{
    ++graphicsCounters.calls;
    function(arguments...);
}

struct SurfaceAccess
{
    static GLuint Name(const Surface& s) { return s.name; }
    static uint32_t Serial(const Surface& s) { return s.serial; }
    static void MarkDrawnInto(const Surface& s)
    {
        s.copiesAreStale = s.layout.automaticLevels || s.layout.samples > 1;
    }
    static bool TakeStaleFlag(const Surface& s) { return std::exchange(s.copiesAreStale, false); }
    static std::unique_ptr<Surface>& Plain(const Surface& s) { return s.plain; }
};
struct BufferAccess
{
    static GLuint Name(const Buffer& b) { return b.name; }
    static uint32_t Serial(const Buffer& b) { return b.serial; }
};
struct ShaderAccess
{
    static GLuint Name(const Shader& s) { return s.name; }
    static GLuint NameWithoutTest(const Shader& s) { return s.nameWithoutTest; }
    static uint32_t Serial(const Shader& s) { return s.serial; }
};

uint32_t NextSerial();
GLenum TextureTarget(const SurfaceLayout& layout);

/// The framebuffer of a pair of surfaces; null for one that is missing.
GLuint GetFramebuffer(const Surface* colour, const Surface* depth);
/// Drops what was remembered of things that are gone.
void ForgetSurface(uint32_t serial);
void ForgetBuffer(uint32_t serial);
void ForgetShader(uint32_t serial);
/// The texture units were used for something other than a draw.
void ForgetBoundTexture();
/// A framebuffer other than the target's was bound, or states were changed behind the draws' back.
void ForgetTarget();
int SamplesOfTarget();
/// What can be read and drawn as a texture: for a target with several samples per pixel, its copy with one.
const Surface& PlainPicture(const Surface& surface);
}
