#pragma once
// Tweak variables: the numbers and switches that shape the game, each a global object with a key such as
// "ai/speed/clamp", a default and a range. Settings lines (SettingsLines.h) change them by key; code reads
// them as if they were plain values:
//
//     static FloatTweakVariable speedClamp{"ai/speed/clamp", 0.8f, 0.0f, 1.0f};
//     speed = std::min(speed, speedClamp * topSpeed);
//
// A key is defined once, in the folder that uses it; keys match ignoring case.

#include <concepts>
#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class TweakVariable
{
public:
    /// The key is not copied. A null key keeps the variable out of the registry.
    explicit TweakVariable(const char* key);
    TweakVariable(const TweakVariable&) = delete;
    TweakVariable& operator=(const TweakVariable&) = delete;
    virtual ~TweakVariable();

    virtual std::string GetValueText() const = 0;
    /// What the variable may hold, such as "(0, 10)"; empty for kinds without a range.
    virtual std::string GetRangeText() const { return {}; }
    /// Sets the value from `a` (at t = 0) and `b` (at t = 1).
    /// `plain` says that both are the same text, without an annotation.
    virtual void SetFromTexts(float t, const char* a, const char* b, bool plain) = 0;

    const char* const key;
    bool locked = false;      ///< set by a command-line word; text no longer changes the value
    bool setFromFile = false; ///< by this machine's settings, not by the game's data or defaults
};

/// The variable of a key, ignoring case; null when there is none.
TweakVariable* FindTweakVariable(const char* key);
/// Every variable, sorted by key.
std::span<TweakVariable* const> AllTweakVariables();

/// The key "folder/name" of a variable in a table of similar ones, kept for the run.
const char* TweakKey(std::string_view folder, std::string_view name);

/// A number: int, float, unsigned char or char. Low and High are the kind's own limits.
template <class T, int Low, int High>
class TypedTweakVariable : public TweakVariable
{
public:
    TypedTweakVariable(const char* key, T value, T minimum = T(Low), T maximum = T(High))
        : TweakVariable(key), minimum(minimum), maximum(maximum), own(value)
    {
    }
    /// Shares the storage of a record's field. (A template, so that a plain 0 is a value and not a pointer.)
    template <std::same_as<T> Field>
    TypedTweakVariable(const char* key, Field* field, T minimum = T(Low), T maximum = T(High))
        : TweakVariable(key), minimum(minimum), maximum(maximum), value(field)
    {
    }

    operator T() const { return *value; }
    /// Stores the value within the range and returns what was stored.
    T SetClamped(T v) { return *value = Clamp(v); }
    /// Stores the value as it is.
    TypedTweakVariable& operator=(T v)
    {
        *value = v;
        return *this;
    }

    std::string GetValueText() const override;
    std::string GetRangeText() const override;
    void SetFromTexts(float t, const char* a, const char* b, bool plain) override;

    T minimum, maximum;

private:
    /// The maximum is applied first: a reversed range always gives its minimum.
    T Clamp(T v) const
    {
        v = v < maximum ? v : maximum;
        return v > minimum ? v : minimum;
    }

    T own{};
    T* value = &own;
};

using IntTweakVariable =
    TypedTweakVariable<int, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()>;
using FloatTweakVariable = TypedTweakVariable<float, -1000000, 1000000>;
using ByteTweakVariable = TypedTweakVariable<unsigned char, 0, 255>;
using CharTweakVariable = TypedTweakVariable<signed char, -128, 127>;

/// The names of an enumeration in index order. A name may list aliases separated by ';'; the first is shown.
using EnumNames = std::span<const char* const>;

/// The index of the word at the start of `text` among the names, ignoring case; -1 when it is none of them.
int FindEnumValueByName(EnumNames names, const char* text);

/// Common part of the switches and enumerations: a value out of a list of names,
/// some of which may be forbidden.
class EnumTweakVariableWorker : public TweakVariable
{
public:
    EnumTweakVariableWorker(const char* key, EnumNames names, uint32_t mask)
        : TweakVariable(key), names(names), mask(mask)
    {
    }

    /// The first allowed value at or after v, going round; 0 when none is allowed.
    int AllowedValue(int v) const;
    void Disallow(int v);
    /// Moves the value to an allowed one and returns it.
    int Revalidate();

    std::string GetValueText() const override;
    std::string GetRangeText() const override;
    void SetFromTexts(float t, const char* a, const char* b, bool plain) override;

    const EnumNames names;
    uint32_t mask; ///< bit i (modulo 32): value i may be chosen

protected:
    virtual int Index() const = 0;
    virtual void SetIndex(int index) = 0;
};

template <class E>
class EnumTweakVariable : public EnumTweakVariableWorker
{
public:
    EnumTweakVariable(const char* key, E value, EnumNames names, uint32_t mask = 0xFFFFFFFF)
        : EnumTweakVariableWorker(key, names, mask), own(value)
    {
    }
    EnumTweakVariable(const char* key, E* field, EnumNames names)
        : EnumTweakVariableWorker(key, names, 0xFFFFFFFF), value(field)
    {
    }

    operator E() const { return *value; }
    E SetValidated(E v) { return *value = E(AllowedValue(int(v))); }
    EnumTweakVariable& operator=(E v)
    {
        *value = v;
        return *this;
    }

protected:
    int Index() const override { return int(*value); }
    void SetIndex(int index) override { *value = E(index); }

private:
    E own{};
    E* value = &own;
};

extern const EnumNames boolNames;

class BoolTweakVariable : public EnumTweakVariable<bool>
{
public:
    BoolTweakVariable(const char* key, bool value) : EnumTweakVariable(key, value, boolNames) {}
    BoolTweakVariable(const char* key, bool* field) : EnumTweakVariable(key, field, boolNames) {}
    using EnumTweakVariable::operator=;
};

class VectorTweakVariable : public TweakVariable
{
public:
    VectorTweakVariable(const char* key, float x, float y, float z) : TweakVariable(key), x(x), y(y), z(z) {}

    std::string GetValueText() const override;
    void SetFromTexts(float t, const char* a, const char* b, bool plain) override;

    float x, y, z;
};

/// A short list of numbers, often the points of a curve over [0, 1].
class FloatTweakListWorker : public TweakVariable
{
public:
    FloatTweakListWorker(const char* key, float minimum, float maximum, std::span<float> values)
        : TweakVariable(key), minimum(minimum), maximum(maximum), values(values)
    {
    }

    int Count() const { return count; }
    /// Entry i; 0 beyond the entries in use.
    float operator[](int i) const { return i >= 0 && i < count ? values[i] : 0.0f; }
    std::span<const float> Values() const { return values.first(count); }
    /// Keeps as many as there is room for.
    void SetValues(std::span<const float> newValues);
    /// The curve at t in [0, 1], between its entries; 0 when it has none.
    float Sample(float t) const;

    std::string GetValueText() const override;
    std::string GetRangeText() const override;
    void SetFromTexts(float t, const char* a, const char* b, bool plain) override;

    float minimum, maximum;

private:
    std::span<float> values;
    int count = 0;
};

template <int N>
struct FloatListStorage
{
    float storage[N] = {};
};

template <int N>
class FloatTweakList : private FloatListStorage<N>, public FloatTweakListWorker
{
public:
    FloatTweakList(const char* key, float minimum, float maximum, std::initializer_list<float> initial = {})
        : FloatTweakListWorker(key, minimum, maximum, this->storage)
    {
        SetValues({initial.begin(), initial.size()});
    }
};

class StringTweakVariableWorker : public TweakVariable
{
public:
    /// `storage` has room for the terminator.
    StringTweakVariableWorker(const char* key, std::span<char> storage) : TweakVariable(key), storage(storage)
    {
    }

    const char* Text() const { return storage.data(); }
    operator const char*() const { return storage.data(); }
    /// Keeps what fits, cut at a character boundary.
    void Set(std::string_view text);

    std::string GetValueText() const override { return storage.data(); }
    void SetFromTexts(float t, const char* a, const char* b, bool plain) override;

private:
    std::span<char> storage;
};

template <int N>
struct StringStorage
{
    char characters[N + 1] = {};
};

template <int N>
class StringTweakVariable : private StringStorage<N>, public StringTweakVariableWorker
{
public:
    StringTweakVariable(const char* key, const char* text)
        : StringTweakVariableWorker(key, std::span<char>(this->characters, N + 1))
    {
        Set(text);
    }
    /// Shares the storage of a record's field.
    StringTweakVariable(const char* key, char (*field)[N + 1])
        : StringTweakVariableWorker(key, std::span<char>(*field, N + 1))
    {
    }
};
