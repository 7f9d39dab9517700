#pragma once
// Settings as rows of a menu: the row shows the setting and its value, and select opens a popup that changes it.
//
//     IntValue laps{"Laps", raceSettings.laps, 1, 20};
//     EnumValue weather{"Weather", choice, {"Sunny", "Rainy"}};
//     MenuItem row{.value = &weather};   // and weather.Open() when the row is selected

#include "ui/Screen.h"

/// "Laps: 5", as the player's language writes it.
std::string LabelValue(const std::string& label, const std::string& value);

class MenuValue
{
public:
    MenuValue(std::string label, std::function<int()> get, std::function<void(int)> set)
        : label(std::move(label)), get(std::move(get)), set(std::move(set))
    {
    }
    virtual ~MenuValue() = default;
    MenuValue(const MenuValue&) = delete;

    /// "Laps: 5". While a popup changes the value, the row below it keeps the old one.
    std::string RowText() const
    {
        const std::shared_ptr<int> before = shown.lock();
        return LabelValue(label, ValueText(before ? *before : get()));
    }
    virtual std::string ValueText(int value) const = 0;
    /// `finished` gets 0, or Screen::Back when the player changed nothing.
    virtual void Open(ScreenResult finished = {}, int pad = -1) = 0;

    std::string label, description; ///< the description is shown in the popup
    std::function<int()> get;
    std::function<void(int)> set;
    std::function<void(int)> changed; ///< while the player tries values
    std::weak_ptr<int> shown;         ///< the value from before a popup that is open
    /// Popups hold on to this: a page may take its values away while they are open.
    const std::shared_ptr<MenuValue*> self = std::make_shared<MenuValue*>(this);
};

/// Gets and sets a variable of any integer type; it must live as long as the value.
template <class T>
std::function<int()> Getter(T& variable)
{
    return [&variable] { return int(variable); };
}
template <class T>
std::function<void(int)> Setter(T& variable)
{
    return [&variable](int value) { variable = T(value); };
}

/// A number within a range.
class IntValue : public MenuValue
{
public:
    template <class T>
    IntValue(std::string label, T& variable, int minimum, int maximum, int step = 1)
        : IntValue(std::move(label), Getter(variable), Setter(variable), minimum, maximum, step)
    {
    }
    IntValue(std::string label, std::function<int()> get, std::function<void(int)> set, int minimum,
             int maximum, int step = 1)
        : MenuValue(std::move(label), std::move(get), std::move(set)),
          minimum(minimum),
          maximum(maximum),
          step(step)
    {
    }
    std::string ValueText(int value) const override;
    void Open(ScreenResult finished = {}, int pad = -1) override;

    int minimum, maximum, step;
    std::function<std::string(int)> format; ///< none: the plain number
};

struct EnumChoice
{
    EnumChoice(std::string text, bool enabled = true) : text(std::move(text)), enabled(enabled) {}
    EnumChoice(const char* text) : text(text) {}

    std::string text;
    bool enabled = true; ///< false: it shows with a padlock
};

/// One of a list of choices. Value v is choice v + offset.
class EnumValue : public MenuValue
{
public:
    template <class T>
    EnumValue(std::string label, T& variable, std::vector<EnumChoice> choices, int offset = 0)
        : EnumValue(std::move(label), Getter(variable), Setter(variable), std::move(choices), offset)
    {
    }
    EnumValue(std::string label, std::function<int()> get, std::function<void(int)> set,
              std::vector<EnumChoice> choices, int offset = 0)
        : MenuValue(std::move(label), std::move(get), std::move(set)),
          choices(std::move(choices)),
          offset(offset)
    {
    }
    std::string ValueText(int value) const override;
    void Open(ScreenResult finished = {}, int pad = -1) override;

    std::vector<EnumChoice> choices;
    int offset;
    bool mustChoose = false; ///< there is no way back
    bool asPage = false;     ///< on the pages' layer; it stays until whoever opened it goes on
};
