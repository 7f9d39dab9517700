#pragma once
// Texts out of data scripts are kept for the whole run in one pool that stores equal texts, and texts that
// end alike, once.

/// A text in the pool: copied freely, never freed. An unset one reads as the empty text.
class Spaghetto
{
public:
    constexpr Spaghetto() = default;
    constexpr explicit Spaghetto(const char* pooled) : text(pooled) {}
    constexpr const char* Text() const { return text ? text : ""; }
    constexpr operator const char*() const { return Text(); }
    constexpr bool IsSet() const { return text != nullptr; }

private:
    const char* text = nullptr;
};

/// Puts a text into the pool, or finds it there.
Spaghetto InternText(const char* text);
