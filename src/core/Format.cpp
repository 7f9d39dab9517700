#include "core/Format.h"

#include "core/Strings.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <utility>

namespace
{
/// Where the text goes. The first character that does not fit ends it.
class Output
{
public:
    /// Without a buffer everything fits and is only counted.
    Output() = default;
    explicit Output(std::span<char> dest)
        : begin(dest.data()), at(dest.data()), end(dest.data() + dest.size() - 1)
    {
    }

    void PutAscii(std::string_view text)
    {
        if (char* to = Claim(text.size()))
            std::memcpy(to, text.data(), at - to);
    }
    void Fill(char c, int times)
    {
        if (char* to = Claim(std::max(0, times)))
            std::memset(to, c, at - to);
    }
    void PutCharacter(int32_t codePoint)
    {
        if (at)
        {
            char encoded[8];
            const int length = Utf8Encode(codePoint, encoded);
            if (length > end - at)
            {
                cut = true;
                end = at;
                return;
            }
            std::memcpy(at, encoded, length);
            at += length;
        }
        ++count;
    }

    size_t Terminate()
    {
        *at = 0;
        return at - begin;
    }

    int count = 0; ///< characters written
    bool cut = false;

private:
    /// Room for single-byte characters, fewer where the buffer ends.
    char* Claim(size_t length)
    {
        char* to = at;
        if (at)
        {
            if (length > size_t(end - at))
            {
                length = end - at;
                cut = true;
            }
            at += length;
        }
        count += int(length);
        return to;
    }

    char* begin = nullptr;
    char* at = nullptr;
    char* end = nullptr;
};

struct Conversion
{
    bool left = false, plus = false, blank = false, radix = false, zeros = false;
    bool isShort = false, isLong = false; ///< 16 and 64 bits
    int width = 0;
    int precision = -1; ///< -1: none given
};

/// A place in the format, with the arguments that are left from there on.
struct Formatter
{
    const char* format = nullptr;
    std::span<const FormatArgument> arguments;
    /// Characters that pieces may still add, in all: texts full of markers, nested in each other, would never end.
    int* room = nullptr;

    void Run(Output& out);

private:
    struct Pieces;

    void Convert(Output& out);
    void ConvertOne(Output& out, const Pieces& pieces);
    Conversion ReadOptions();
    int ReadNumber(int otherwise);
    const FormatArgument* Take();
};

/// The sub-conversions of a conversion, "(d)" in "%(d)s". They are kept as places and run
/// where the text wants them.
struct Formatter::Pieces
{
    Formatter places[4];
    int count = 0;
};
}

/// The end of the single-byte characters at `text`, or the first `stop` among them.
static const char* SkipAscii(const char* text, char stop)
{
    while (int8_t(*text) > 0 && *text != stop)
        ++text;
    return text;
}

static std::string_view SignPrefix(const Conversion& conversion, bool negative)
{
    return negative ? "-" : conversion.plus ? "+" : conversion.blank ? " " : "";
}

static void PutNumber(Output& out, const Conversion& conversion, std::string_view prefix, int leadingZeros,
                      std::string_view digits)
{
    const int padding = conversion.width - int(prefix.size() + digits.size()) - leadingZeros;
    const bool padWithZeros = conversion.zeros && !conversion.left;
    if (!conversion.left && !padWithZeros)
        out.Fill(' ', padding);
    out.PutAscii(prefix);
    out.Fill('0', leadingZeros + (padWithZeros ? std::max(0, padding) : 0));
    out.PutAscii(digits);
    if (conversion.left)
        out.Fill(' ', padding);
}

static int64_t WholeNumber(const FormatArgument& argument)
{
    if (argument.kind != FormatArgument::Kind::Real)
        return argument.integer;
    return std::fabs(argument.real) < 0x1p63 ? int64_t(argument.real) : 0;
}

static void PutInteger(Output& out, const Conversion& conversion, char letter, const FormatArgument& argument)
{
    int64_t value = WholeNumber(argument);
    const bool isSigned = letter == 'd';
    if (conversion.isShort)
        value = isSigned ? int64_t(int16_t(value)) : int64_t(uint16_t(value));
    else if (!conversion.isLong && !argument.wide)
        value = isSigned ? int64_t(int32_t(value)) : int64_t(uint32_t(value));

    const bool negative = isSigned && value < 0;
    const uint64_t magnitude = negative ? 0 - uint64_t(value) : uint64_t(value);
    const int base = letter == 'x' || letter == 'X' ? 16 : letter == 'o' ? 8 : 10;
    char digits[24];
    char* const end = std::to_chars(digits, std::end(digits), magnitude, base).ptr;
    if (letter == 'X')
        std::transform(digits, end, digits, [](char c) { return c >= 'a' ? char(c - 32) : c; });

    char prefix[4];
    char* prefixEnd = prefix;
    for (const char c : SignPrefix(conversion, negative))
        *prefixEnd++ = c;
    if (conversion.radix && base != 10)
        *prefixEnd++ = '0';
    if (conversion.radix && base == 16)
        *prefixEnd++ = 'x';
    PutNumber(out, conversion, {prefix, prefixEnd}, std::max(0, conversion.precision - int(end - digits)),
              {digits, end});
}

/// Every conversion of a real number is fixed-point. The last digit is rounded but never carries: 9.97 with
/// one place is 9.9.
static void PutReal(Output& out, const Conversion& conversion, double value)
{
    if (std::isnan(value))
        return PutNumber(out, conversion, "", 0, "NaN");
    const std::string_view sign = SignPrefix(conversion, value < 0);
    value = std::fabs(value);
    if (std::isinf(value))
        return PutNumber(out, conversion, sign, 0, "Inf");

    constexpr int MaxWholeDigits = 309, MaxPlaces = 64;
    char digits[MaxWholeDigits + 1 + MaxPlaces];
    char* end;
    double fraction = 0;
    if (value < 0x1p63)
    {
        const uint64_t whole = uint64_t(value);
        fraction = value - double(whole);
        end = std::to_chars(digits, std::end(digits), whole).ptr;
    }
    else
        end = std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, 0).ptr;

    const int places =
        std::min(conversion.precision >= 0 ? conversion.precision : 8 - int(end - digits), MaxPlaces);
    if (places > 0)
        *end++ = '.';
    for (int i = 1; i <= places; ++i)
    {
        fraction *= 10;
        const int digit = std::min(int(i < places ? fraction : fraction + 0.5), 9);
        fraction -= digit;
        *end++ = char('0' + digit);
    }
    PutNumber(out, conversion, sign, 0, {digits, end});
}

/// Runs `put` after or before the blanks that pad its text to the conversion's width.
template <class Put>
static void PutPadded(Output& out, const Conversion& conversion, const Put& put)
{
    int padding = 0;
    if (conversion.width > 0)
    {
        Output counter;
        put(counter);
        padding = conversion.width - counter.count;
    }
    if (!conversion.left)
        out.Fill(conversion.zeros ? '0' : ' ', padding);
    put(out);
    if (conversion.left)
        out.Fill(' ', padding);
}

void Formatter::Run(Output& out)
{
    for (;;)
    {
        const char* const run = format;
        format = SkipAscii(format, '%');
        out.PutAscii({run, format});
        if (*format != '%')
        {
            const int32_t c = Utf8Next(format);
            if (!c)
                return;
            out.PutCharacter(c);
        }
        else if (*++format == '%')
        {
            ++format;
            out.PutAscii("%");
        }
        else
            Convert(out);
    }
}

/// The conversion after a '%'.
void Formatter::Convert(Output& out)
{
    Pieces pieces;
    if (*format == '(')
    {
        ++format;
        while (*format && *format != ')')
        {
            if (*format == '%')
                ++format;
            const Formatter place = *this;
            // Counting steps over the piece: its arguments come before the outer conversion's own.
            Output counter;
            const int left = std::exchange(*room, 0);
            Convert(counter);
            *room = left;
            if (format == place.format)
                ++format; // no conversion at all
            else if (pieces.count < int(std::size(pieces.places)))
                pieces.places[pieces.count++] = place;
        }
        if (*format)
            ++format;
    }
    ConvertOne(out, pieces);
}

void Formatter::ConvertOne(Output& out, const Pieces& pieces)
{
    const Conversion conversion = ReadOptions();
    const char letter = *format;
    if (!letter || !std::strchr("diDuUxXopcseEfgG", letter))
        return; // an ordinary character comes next
    ++format;

    const FormatArgument* const argument = Take();
    if (!argument)
        return;
    if (argument->kind == FormatArgument::Kind::Text)
    {
        if (letter != 's')
            return;
        const auto copy = [&](Output& to)
        {
            const int start = to.count;
            const char* text = argument->text;
            while (!to.cut && (conversion.precision < 0 || to.count - start < conversion.precision))
            {
                const int32_t c = Utf8Next(text);
                if (!c)
                    break;
                if (c != '%' || !pieces.count)
                {
                    to.PutCharacter(c);
                    continue;
                }
                const int32_t marker = Utf8Next(text);
                if (marker == '%')
                    to.PutCharacter('%');
                else if (*room > 0 && marker >= '1' && marker < '1' + pieces.count)
                {
                    const int before = to.count;
                    Formatter(pieces.places[marker - '1']).Convert(to);
                    *room -= to.count - before + 1;
                }
            }
        };
        return PutPadded(out, conversion, copy);
    }

    const bool isReal = argument->kind == FormatArgument::Kind::Real;
    switch (letter)
    {
    case 'c':
        return PutPadded(out, conversion,
                         [&](Output& to) { to.PutCharacter(int32_t(WholeNumber(*argument))); });
    case 'u':
    case 'U':
        return PutInteger(out, conversion, 'u', *argument);
    case 'x':
    case 'p':
        return PutInteger(out, conversion, 'x', *argument);
    case 'X':
    case 'o':
        return PutInteger(out, conversion, letter, *argument);
    case 'd':
    case 'i':
    case 'D':
        return PutInteger(out, conversion, 'd', *argument);
    case 's':
        if (!isReal)
            return PutInteger(out, conversion, 'd', *argument);
        [[fallthrough]];
    default:
        return PutReal(out, conversion, isReal ? argument->real : double(argument->integer));
    }
}

Conversion Formatter::ReadOptions()
{
    Conversion conversion;
    for (;; ++format)
    {
        if (*format == '-')
            conversion.left = true;
        else if (*format == '+')
            conversion.plus = true;
        else if (*format == ' ')
            conversion.blank = true;
        else if (*format == '#')
            conversion.radix = true;
        else if (*format == '0')
            conversion.zeros = true;
        else
            break;
    }
    conversion.width = ReadNumber(0);
    if (conversion.width < 0)
    {
        conversion.left = true;
        conversion.width = -conversion.width;
    }
    if (*format == '.')
    {
        const bool fromArgument = *++format == '*';
        conversion.precision = ReadNumber(-1);
        if (fromArgument)
            conversion.precision = std::max(0, conversion.precision);
    }
    for (int longs = 0; *format == 'h' || *format == 'l' || *format == 'L'; ++format)
    {
        conversion.isShort |= *format == 'h';
        conversion.isLong |= *format == 'L' || (*format == 'l' && ++longs == 2);
    }
    return conversion;
}

/// Decimal digits, or '*' for an argument.
int Formatter::ReadNumber(int otherwise)
{
    constexpr int Limit = 1'000'000;
    if (*format == '*')
    {
        ++format;
        const FormatArgument* const argument = Take();
        return argument && argument->kind == FormatArgument::Kind::Integer
                   ? int(std::clamp<int64_t>(argument->integer, -Limit, Limit))
                   : otherwise;
    }
    if (*format < '0' || *format > '9')
        return otherwise;
    int number = 0;
    for (; *format >= '0' && *format <= '9'; ++format)
        number = std::min(number * 10 + (*format - '0'), Limit);
    return number;
}

const FormatArgument* Formatter::Take()
{
    if (arguments.empty())
        return nullptr;
    const FormatArgument* const first = arguments.data();
    arguments = arguments.subspan(1);
    return first;
}

static void Run(Output& out, const char* format, std::span<const FormatArgument> arguments)
{
    int room = 10000;
    Formatter{format, arguments, &room}.Run(out);
}

int FormatV(std::span<char> dest, const char* format, std::span<const FormatArgument> arguments)
{
    if (dest.empty())
        return 0;
    Output out(dest);
    Run(out, format, arguments);
    out.Terminate();
    return out.count;
}

std::string FormatTextV(const char* format, std::span<const FormatArgument> arguments)
{
    char shortText[256];
    Output out(shortText);
    Run(out, format, arguments);
    if (!out.cut)
        return {shortText, out.Terminate()};

    std::string text;
    while (out.cut)
    {
        text.resize(std::max(text.size() * 2, size_t(1024)));
        out = Output(text);
        Run(out, format, arguments);
    }
    text.resize(out.Terminate());
    return text;
}
