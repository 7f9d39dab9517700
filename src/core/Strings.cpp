#include "core/Strings.h"

#include <algorithm>
#include <bit>
#include <cstring>

static constexpr int32_t Damaged = '?';
static constexpr int MaxEncodedLength = 7; // of a code point with 32 bits

static bool IsContinuation(char c)
{
    return (uint8_t(c) & 0xC0) == 0x80;
}

/// Reads a character and steps past it. A sequence ends early at the first byte that can't belong to it, so a
/// cut one never hides the terminator.
static int32_t Step(const char*& text)
{
    const uint8_t lead = uint8_t(*text++);
    if (lead < 0x80)
        return lead;
    const int length = std::max(1, std::countl_one(lead));
    uint32_t value = lead & ((1u << (8 - length)) - 1);
    for (int i = 1; i < length; ++i)
    {
        if (!IsContinuation(*text))
            return Damaged;
        value = value << 6 | (uint8_t(*text++) & 0x3F);
    }
    return int32_t(value);
}

int32_t Utf8Decode(const char* text)
{
    return Step(text);
}

int32_t Utf8Next(const char*& text)
{
    const char* next = text;
    const int32_t c = Step(next);
    if (c)
        text = next;
    return c;
}

int Utf8EncodedLength(int32_t codePoint)
{
    const int bits = std::bit_width(uint32_t(codePoint));
    return bits <= 7 ? 1 : bits <= 11 ? 2 : (bits - 12) / 5 + 3;
}

int Utf8Encode(int32_t codePoint, char* dest)
{
    const int length = Utf8EncodedLength(codePoint);
    if (length == 1)
    {
        *dest = char(codePoint);
        return 1;
    }
    const uint64_t value = uint32_t(codePoint);
    int shift = 6 * (length - 1);
    *dest++ = char(0xFF00 >> length | value >> shift);
    while (shift)
    {
        shift -= 6;
        *dest++ = char(0x80 | (value >> shift & 0x3F));
    }
    return length;
}

int32_t ToLowerCodePoint(int32_t c)
{
    if (c < 192)
        return c >= 'A' && c <= 'Z' ? c + 32 : c;
    if (c < 256)
        return c <= 222 && c != 215 ? c + 32 : c;
    if (c > 382 || c == 312 || c == 329)
        return c;
    if (c == 376)
        return 255;
    const bool upperIsOdd = (c > 312 && c < 329) || c > 376;
    return upperIsOdd ? c + (c & 1) : c | 1;
}

int32_t ToUpperCodePoint(int32_t c)
{
    if (c < 224)
        return c >= 'a' && c <= 'z' ? c - 32 : c;
    if (c < 255)
        return c != 247 ? c - 32 : c;
    if (c == 255)
        return 376;
    if (c > 382 || c == 312 || c == 329 || c == 376)
        return c;
    const bool upperIsOdd = (c > 312 && c < 329) || c > 376;
    return upperIsOdd ? c - 1 + (c & 1) : c & ~1;
}

int Utf8Length(const char* text)
{
    int length = 0;
    while (Utf8Next(text))
        ++length;
    return length;
}

int Utf8ByteOffset(int index, const char* text)
{
    if (index < 0)
        index += Utf8Length(text);
    const char* at = text;
    while (index-- > 0 && Utf8Next(at))
        ;
    return int(at - text);
}

const char* Utf8FindChar(const char* text, int32_t codePoint)
{
    for (;;)
    {
        const char* here = text;
        const int32_t c = Utf8Next(text);
        if (c == codePoint)
            return here;
        if (!c)
            return nullptr;
    }
}

const char* Utf8FindLastChar(const char* text, int32_t codePoint)
{
    const char* last = nullptr;
    while (const char* found = Utf8FindChar(text, codePoint))
    {
        last = text = found;
        if (!Utf8Next(text))
            break;
    }
    return last;
}

std::string_view TruncateText(std::string_view text, size_t bytes)
{
    if (text.size() <= bytes)
        return text;
    size_t boundary = bytes;
    while (boundary > 0 && IsContinuation(text[boundary]))
        --boundary;
    // More continuation bytes than a character can have are not a character: the text is cut among them.
    return text.substr(0, bytes - boundary < MaxEncodedLength ? boundary : bytes);
}

size_t CopyText(std::span<char> dest, std::string_view source)
{
    if (dest.empty())
        return 0;
    source = TruncateText(source, dest.size() - 1);
    std::char_traits<char>::move(dest.data(), source.data(), source.size());
    dest[source.size()] = 0;
    return source.size();
}

size_t AppendText(std::span<char> dest, std::string_view source)
{
    return CopyText(dest.subspan(strnlen(dest.data(), dest.size())), source);
}

/// Puts other bytes in the place of some and moves the tail.
/// Returns the change in bytes; 0 when there is no room.
static int ReplaceBytes(std::span<char> text, size_t at, size_t count, std::string_view bytes)
{
    const size_t tail = strnlen(text.data() + at + count, text.size() - at - count) + 1;
    if (at + bytes.size() + tail > text.size())
        return 0;
    std::memmove(text.data() + at + bytes.size(), text.data() + at + count, tail);
    bytes.copy(text.data() + at, bytes.size());
    return int(bytes.size()) - int(count);
}

int Utf8EraseChar(int index, std::span<char> text)
{
    const int at = Utf8ByteOffset(index, text.data());
    const char* next = text.data() + at;
    Utf8Next(next);
    return ReplaceBytes(text, at, next - text.data() - at, {});
}

int Utf8ReplaceChar(int index, std::span<char> text, int32_t codePoint)
{
    const int at = Utf8ByteOffset(index, text.data());
    const char* next = text.data() + at;
    if (!Utf8Next(next))
        return 0;
    char encoded[MaxEncodedLength];
    return ReplaceBytes(text, at, next - text.data() - at, {encoded, size_t(Utf8Encode(codePoint, encoded))});
}

static void ReplaceAll(std::span<char> text, int32_t (*replacement)(int32_t))
{
    const char* at = text.data();
    for (;;)
    {
        const char* next = at;
        const int32_t c = Utf8Next(next);
        if (!c)
            return;
        if (const int32_t other = replacement(c); other != c)
        {
            char encoded[MaxEncodedLength];
            next += ReplaceBytes(text, at - text.data(), next - at,
                                 {encoded, size_t(Utf8Encode(other, encoded))});
        }
        at = next;
    }
}

void Utf8ToLowerInPlace(std::span<char> text)
{
    ReplaceAll(text, ToLowerCodePoint);
}

void Utf8ToUpperInPlace(std::span<char> text)
{
    ReplaceAll(text, ToUpperCodePoint);
}

static int Difference(int32_t a, int32_t b)
{
    return (a > b) - (a < b);
}

int CompareTextNoCase(const char* a, const char* b)
{
    for (;;)
    {
        const int32_t x = ToLowerCodePoint(Utf8Next(a)), y = ToLowerCodePoint(Utf8Next(b));
        if (x != y || !x)
            return Difference(x, y);
    }
}

int CompareTextN(int n, const char* a, const char* b)
{
    while (n-- > 0)
    {
        const int32_t x = Utf8Next(a), y = Utf8Next(b);
        if (x != y || !x)
            return Difference(x, y);
    }
    return 0;
}

int CompareTextNoCaseN(int n, const char* a, const char* b)
{
    while (n-- > 0)
    {
        const int32_t x = ToLowerCodePoint(Utf8Next(a)), y = ToLowerCodePoint(Utf8Next(b));
        if (x != y || !x)
            return Difference(x, y);
    }
    return 0;
}

const char* FindSubstring(const char* text, const char* part)
{
    return *text ? std::strstr(text, part) : nullptr;
}

static void AppendCodePoint(std::string& text, int32_t codePoint)
{
    char encoded[MaxEncodedLength];
    text.append(encoded, Utf8Encode(codePoint, encoded));
}

std::string Latin1ToUtf8(std::string_view text)
{
    std::string result;
    for (const char c : text)
        AppendCodePoint(result, uint8_t(c));
    return result;
}

std::string Utf16ToUtf8(std::u16string_view text)
{
    std::string result;
    for (const char16_t unit : text)
        AppendCodePoint(result, unit);
    return result;
}

std::string Utf8ToLatin1(const char* text)
{
    std::string result;
    while (const int32_t c = Utf8Next(text))
        result += char(c < 0 || c > 255 ? 127 : c);
    return result;
}

std::u16string Utf8ToUtf16(const char* text)
{
    std::u16string result;
    while (const int32_t c = Utf8Next(text))
        result += char16_t(c);
    return result;
}
