#pragma once
// UTF-8 texts. A character is a code point; stepping, comparing and case folding follow the game's own rules,
// not the C library's: file names, profile names and tweak keys must compare alike on every machine.

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

/// Space, tab, CR, LF, form feed or vertical tab.
constexpr bool IsBlank(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}

// Reading and writing single characters

/// The character at `text`; '?' when its sequence is cut. A stray continuation byte counts with its low seven bits, so
/// that 0x80 ends a text.
int32_t Utf8Decode(const char* text);
/// Reads a character and steps past it; 0 at the end, where `text` stays.
int32_t Utf8Next(const char*& text);
/// Writes the encoding of a code point without a terminator and returns its length.
int Utf8Encode(int32_t codePoint, char* dest);
int Utf8EncodedLength(int32_t codePoint);

int32_t ToLowerCodePoint(int32_t c);
int32_t ToUpperCodePoint(int32_t c);

// Whole texts

/// The number of characters.
int Utf8Length(const char* text);
/// The byte offset of a character; a negative index counts from the end, one too large gives the terminator.
int Utf8ByteOffset(int index, const char* text);
const char* Utf8FindChar(const char* text, int32_t codePoint);
const char* Utf8FindLastChar(const char* text, int32_t codePoint);

/// Copies what fits, cut at a character boundary, and terminates it.
/// Returns the bytes written, without the terminator.
size_t CopyText(std::span<char> dest, std::string_view source);
/// Appends what fits after the text that `dest` holds.
size_t AppendText(std::span<char> dest, std::string_view source);
/// The longest beginning of `text` of at most `bytes` bytes that ends at a character boundary.
std::string_view TruncateText(std::string_view text, size_t bytes);

// Editing in place; `text` is the whole buffer, and a change that does not fit is not made

/// Removes a character and returns minus the number of bytes removed.
int Utf8EraseChar(int index, std::span<char> text);
/// Puts another character in its place and returns the change in bytes.
int Utf8ReplaceChar(int index, std::span<char> text, int32_t codePoint);
void Utf8ToLowerInPlace(std::span<char> text);
void Utf8ToUpperInPlace(std::span<char> text);

// Comparing: negative, zero or positive

int CompareTextNoCase(const char* a, const char* b);
/// The first n characters, exactly.
int CompareTextN(int n, const char* a, const char* b);
int CompareTextNoCaseN(int n, const char* a, const char* b);
const char* FindSubstring(const char* text, const char* part);

// Other encodings

std::string Latin1ToUtf8(std::string_view text);
std::string Utf16ToUtf8(std::u16string_view text);
/// Characters beyond Latin-1 become 127.
std::string Utf8ToLatin1(const char* text);
std::u16string Utf8ToUtf16(const char* text);
