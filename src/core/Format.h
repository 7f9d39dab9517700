#pragma once
// The game's formatter. It knows the usual conversions and one of its own: "%(d)s" formats a number and puts
// it where the text given for the string holds %1, so that a translator decides where the number goes.

#include <cstdint>
#include <span>
#include <string>
#include <type_traits>

/// One value to format, with its type. A conversion that expects another type converts the value or writes nothing.
class FormatArgument
{
public:
    enum class Kind : uint8_t
    {
        Integer,
        Real,
        Text
    };

    template <class T>
    requires std::is_integral_v<T> || std::is_enum_v<T> FormatArgument(T value)
        : kind(Kind::Integer), wide(sizeof(T) > 4), integer(int64_t(value))
    {
    }
    FormatArgument(double value) : kind(Kind::Real), real(value) {}
    FormatArgument(const char* value) : kind(Kind::Text), text(value ? value : "") {}
    FormatArgument(const std::string& value) : kind(Kind::Text), text(value.c_str()) {}

    Kind kind;
    bool wide = false; ///< the integer came as 64 bits
    union
    {
        int64_t integer;
        double real;
        const char* text;
    };
};

/// Formats into a buffer, cut at a character boundary where it ends.
/// Returns the number of characters written.
int FormatV(std::span<char> dest, const char* format, std::span<const FormatArgument> arguments);
/// The same at any length.
std::string FormatTextV(const char* format, std::span<const FormatArgument> arguments);

template <class... Values>
int FormatString(std::span<char> dest, const char* format, const Values&... values)
{
    const FormatArgument arguments[] = {FormatArgument(values)..., FormatArgument(0)};
    return FormatV(dest, format, {arguments, sizeof...(values)});
}

template <class... Values>
std::string FormatText(const char* format, const Values&... values)
{
    const FormatArgument arguments[] = {FormatArgument(values)..., FormatArgument(0)};
    return FormatTextV(format, {arguments, sizeof...(values)});
}
