#include "core/TweakVariables.h"

#include "core/Format.h"
#include "core/StringPool.h"
#include "core/Strings.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <type_traits>

// The registry

namespace
{
/// Keys with the same letters in any case have the same hash. Keys beyond ASCII are rare and share one.
uint32_t HashKey(const char* key)
{
    const size_t length = std::strlen(key);
    constexpr uint64_t lowerCase = 0x2020202020202020, beyondAscii = 0x8080808080808080;
    uint64_t hash = length, seen = 0;
    const auto mix = [&](const char* place, size_t bytes)
    {
        uint64_t word = 0;
        std::memcpy(&word, place, bytes);
        seen |= word;
        hash = (std::rotl(hash, 23) ^ (word | lowerCase)) * 0x9E3779B97F4A7C15;
    };
    if (length >= 8)
    {
        for (size_t i = 0; i + 8 < length; i += 8)
            mix(key + i, 8);
        mix(key + length - 8, 8); // may overlap the one before
    }
    else
        for (size_t i = 0; i < length; ++i)
            mix(key + i, 1);
    // The last characters, which tell most keys apart, have reached the high bits only.
    hash = (hash ^ hash >> 32) * 0x9E3779B97F4A7C15;
    return seen & beyondAscii ? 0 : uint32_t(hash >> 32);
}

bool SameKey(const char* a, const char* b)
{
    return std::strcmp(a, b) == 0 || CompareTextNoCase(a, b) == 0;
}

/// Registration only appends: it runs for thousands of globals before main(). The first question after it
/// brings the index and the sorted list up to date.
class TweakRegistry
{
public:
    void Add(TweakVariable* variable) { variables.push_back(variable); }

    void Remove(TweakVariable* variable)
    {
        // Globals end in reverse order, so the search from the back finds them at once.
        const auto found = std::find(variables.rbegin(), variables.rend(), variable);
        if (found == variables.rend())
            return;
        variables.erase(std::next(found).base());
        slots.clear();
        indexed = 0;
        sorted.clear();
    }

    TweakVariable* Find(const char* key)
    {
        if (indexed < variables.size())
            IndexNewVariables();
        if (slots.empty())
            return nullptr;
        const uint32_t hash = HashKey(key), last = uint32_t(slots.size() - 1);
        for (uint32_t i = hash & last; slots[i].key; i = (i + 1) & last)
            if (slots[i].hash == hash && SameKey(slots[i].key, key))
                return variables[slots[i].index];
        return nullptr;
    }

    std::span<TweakVariable* const> Sorted()
    {
        if (sorted.size() != variables.size())
        {
            sorted = variables;
            std::stable_sort(sorted.begin(), sorted.end(),
                             [](const TweakVariable* a, const TweakVariable* b)
                             { return CompareTextNoCase(a->key, b->key) < 0; });
        }
        return sorted;
    }

private:
    struct Slot
    {
        const char* key = nullptr; ///< null in a free slot
        uint32_t hash = 0;
        uint32_t index = 0; ///< of the variable
    };

    void IndexNewVariables()
    {
        if (variables.size() * 2 > slots.size())
        {
            size_t size = 64;
            while (size < variables.size() * 4)
                size *= 2;
            slots.assign(size, {});
            indexed = 0;
        }
        for (; indexed < variables.size(); ++indexed)
        {
            const char* key = variables[indexed]->key;
            const uint32_t hash = HashKey(key), last = uint32_t(slots.size() - 1);
            uint32_t i = hash & last;
            while (slots[i].key)
                i = (i + 1) & last;
            slots[i] = {key, hash, uint32_t(indexed)};
        }
    }

    std::vector<TweakVariable*> variables; ///< in the order of their construction
    std::vector<TweakVariable*> sorted;    ///< by key; out of date when its size differs
    std::vector<Slot> slots;               ///< open addressing, a power of two, at most half full
    size_t indexed = 0;                    ///< how many of the variables are in the slots
};

/// Made by the first variable, whichever file that is in, and never destroyed: globals outlive everything.
TweakRegistry& Registry()
{
    static TweakRegistry& registry = *new TweakRegistry;
    return registry;
}
}

TweakVariable::TweakVariable(const char* key) : key(key)
{
    if (key)
        Registry().Add(this);
}

TweakVariable::~TweakVariable()
{
    if (key)
        Registry().Remove(this);
}

const char* TweakKey(std::string_view folder, std::string_view name)
{
    return InternText((std::string(folder) + '/' + std::string(name)).c_str());
}

TweakVariable* FindTweakVariable(const char* key)
{
    return Registry().Find(key);
}

std::span<TweakVariable* const> AllTweakVariables()
{
    return Registry().Sorted();
}

// Numbers as text

namespace
{
/// The number at the start of a text, 0 when there is none. The decimal point is '.' in every locale.
float ParseFloat(const char* text)
{
    while (IsBlank(*text))
        ++text;
    if (*text == '+')
        ++text;
    double value = 0;
    std::from_chars(text, text + std::strlen(text), value);
    return std::isfinite(value) ? float(value) : 0.0f; // "infinite" and "nano" are not numbers
}

/// Decimal, "0x" hexadecimal or, after a leading 0, octal.
int ParseInt(const char* text, int base = 0)
{
    constexpr long long lowest = std::numeric_limits<int>::min(), highest = std::numeric_limits<int>::max();
    return int(std::clamp(std::strtoll(text, nullptr, base), lowest, highest));
}

template <class T>
T ParseNumber(const char* text)
{
    if constexpr (std::is_same_v<T, float>)
        return ParseFloat(text);
    else
        return T(ParseInt(text, std::is_same_v<T, signed char> ? 10 : 0));
}

float Lerp(float t, float a, float b)
{
    return (1.0f - t) * a + t * b;
}

template <class T>
T LerpNumber(float t, T a, T b)
{
    const float value = Lerp(t, float(a), float(b));
    if constexpr (std::is_same_v<T, float>)
        return value;
    else
        return T(std::clamp(double(value), double(std::numeric_limits<T>::min()),
                            double(std::numeric_limits<T>::max())));
}

/// At least one digit after the point, and no needless zeros: 2.5, 3.0. Large numbers have no point.
std::string FormatTweakFloat(float value)
{
    std::string text = FormatText("%f", value);
    const size_t point = text.find('.');
    if (point == std::string::npos)
        return text;
    while (text.back() == '0' && text.size() > point + 2)
        text.pop_back();
    if (text.back() == '.')
        text.pop_back();
    return text;
}

template <class T>
std::string FormatNumber(T value)
{
    if constexpr (std::is_same_v<T, float>)
        return FormatTweakFloat(value);
    else
        return FormatText(std::is_same_v<T, signed char> ? "%c" : "%d", value);
}

std::string FormatFloatListText(std::span<const float> values)
{
    std::string text = "[ ";
    for (size_t i = 0; i < values.size(); ++i)
        text += (i ? ", " : "") + FormatTweakFloat(values[i]);
    return text + (values.empty() ? "]" : " ]");
}

/// The next digit or minus sign; null at the end or at a comment.
const char* FindNumber(const char* text)
{
    text += std::strcspn(text, "0123456789-#");
    return *text && *text != '#' ? text : nullptr;
}

/// Walks the numbers of two texts side by side, until one of them has no more. Anything between numbers separates them:
/// "(0, 1)" and "[0 1]" are the same.
template <class Use>
void ForEachNumberPair(const char* a, const char* b, Use use)
{
    constexpr const char* numberCharacters = "0123456789-.";
    while ((a = FindNumber(a)) && (b = FindNumber(b)))
    {
        use(ParseFloat(a), ParseFloat(b));
        a += std::strspn(a, numberCharacters);
        b += std::strspn(b, numberCharacters);
    }
}
}

// Numbers

template <class T, int Low, int High>
std::string TypedTweakVariable<T, Low, High>::GetValueText() const
{
    return FormatNumber(*value);
}

template <class T, int Low, int High>
std::string TypedTweakVariable<T, Low, High>::GetRangeText() const
{
    if constexpr (std::is_same_v<T, float>)
        return "( " + FormatNumber(minimum) + "," + FormatNumber(maximum) + " )";
    else
        return "(" + FormatNumber(minimum) + ", " + FormatNumber(maximum) + ")";
}

template <class T, int Low, int High>
void TypedTweakVariable<T, Low, High>::SetFromTexts(float t, const char* a, const char* b, bool plain)
{
    // "8 (0, 20)" brings a range of its own.
    if (const char* range = std::strchr(b, '('))
        if (const char* comma = std::strchr(range, ','))
        {
            minimum = ParseNumber<T>(range + 1);
            maximum = ParseNumber<T>(comma + 1);
        }
    const T endA = ParseNumber<T>(a), endB = ParseNumber<T>(b);
    // A float can't hold every int, so a plain one is not blended with itself.
    SetClamped(plain ? endA : LerpNumber(t, endA, endB));
}

template class TypedTweakVariable<int, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()>;
template class TypedTweakVariable<float, -1000000, 1000000>;
template class TypedTweakVariable<unsigned char, 0, 255>;
template class TypedTweakVariable<signed char, -128, 127>;

// Switches and enumerations

static constexpr const char* boolNameTable[] = {"false;no;off;n;0", "true;yes;on;y;1"};
constinit const EnumNames boolNames = boolNameTable;

/// The length of the word at the start of a text.
static size_t WordLength(const char* text)
{
    const char* end = text;
    while ((*end >= 'a' && *end <= 'z') || (*end >= 'A' && *end <= 'Z') || (*end >= '0' && *end <= '9') ||
           *end == '_')
        ++end;
    return end - text;
}

int FindEnumValueByName(EnumNames names, const char* text)
{
    const size_t length = WordLength(text);
    if (length == 0)
        return -1;
    for (size_t i = 0; i < names.size(); ++i)
        for (const char* alias = names[i]; alias; alias = std::strchr(alias, ';'))
        {
            alias += *alias == ';';
            if (std::strcspn(alias, ";") == length && CompareTextNoCaseN(int(length), alias, text) == 0)
                return int(i);
        }
    return -1;
}

int EnumTweakVariableWorker::AllowedValue(int v) const
{
    const int count = int(names.size());
    if (v < 0 || v >= count)
        v = 0;
    for (int i = 0; i < count; ++i)
    {
        const int candidate = (v + i) % count;
        if (mask >> (candidate & 31) & 1)
            return candidate;
    }
    return 0;
}

void EnumTweakVariableWorker::Disallow(int v)
{
    mask &= ~(1u << (v & 31));
    Revalidate();
}

int EnumTweakVariableWorker::Revalidate()
{
    SetIndex(AllowedValue(Index()));
    return Index();
}

std::string EnumTweakVariableWorker::GetValueText() const
{
    const size_t index = size_t(Index());
    if (index >= names.size())
        return {};
    return {names[index], std::strcspn(names[index], ";")};
}

std::string EnumTweakVariableWorker::GetRangeText() const
{
    std::string text;
    for (size_t i = 0; i < names.size(); ++i)
        if (mask >> (i & 31) & 1)
            text += (text.empty() ? "" : ", ") + std::string(names[i]);
    return "( " + text + " )";
}

void EnumTweakVariableWorker::SetFromTexts(float, const char*, const char* b, bool)
{
    // "sunny (sunny, cloudy)" brings the values that may be chosen from now on.
    if (const char* word = std::strchr(b, '('))
    {
        mask = 0;
        while (*word)
        {
            const size_t length = WordLength(word);
            if (const int index = FindEnumValueByName(names, word); index >= 0)
                mask |= 1u << (index & 31);
            word += std::max<size_t>(length, 1);
        }
    }
    if (const int index = FindEnumValueByName(names, b); index >= 0)
        SetIndex(AllowedValue(index));
}

// Vectors

std::string VectorTweakVariable::GetValueText() const
{
    return "(" + FormatTweakFloat(x) + ", " + FormatTweakFloat(y) + ", " + FormatTweakFloat(z) + ")";
}

void VectorTweakVariable::SetFromTexts(float t, const char* a, const char* b, bool)
{
    float* const components[] = {&x, &y, &z};
    size_t k = 0;
    ForEachNumberPair(a, b,
                      [&](float valueA, float valueB)
                      {
                          if (k < std::size(components))
                              *components[k++] = Lerp(t, valueA, valueB);
                      });
}

// Lists of numbers

void FloatTweakListWorker::SetValues(std::span<const float> newValues)
{
    count = int(std::min(newValues.size(), values.size()));
    std::copy_n(newValues.begin(), count, values.begin());
}

float FloatTweakListWorker::Sample(float t) const
{
    if (count == 0)
        return 0.0f;
    const float x = t > 0 ? std::min(t, 1.0f) * float(count - 1) : 0.0f; // 0 for NaN as well
    const int i = int(x);
    return i >= count - 1 ? values[count - 1] : Lerp(x - float(i), values[i], values[i + 1]);
}

std::string FloatTweakListWorker::GetValueText() const
{
    return FormatFloatListText(Values());
}

std::string FloatTweakListWorker::GetRangeText() const
{
    return FormatText("(%f, %f, 0..%d)", minimum, maximum, int(values.size()) - 1);
}

void FloatTweakListWorker::SetFromTexts(float t, const char* a, const char* b, bool)
{
    size_t read = 0;
    ForEachNumberPair(a, b,
                      [&](float valueA, float valueB)
                      {
                          if (read == values.size())
                              return;
                          values[read++] = std::max(minimum, std::min(Lerp(t, valueA, valueB), maximum));
                      });
    count = int(read);
}

// Texts

void StringTweakVariableWorker::Set(std::string_view text)
{
    CopyText(storage, text);
}

void StringTweakVariableWorker::SetFromTexts(float, const char*, const char* b, bool)
{
    Set(b);
}
