#pragma once
// Functions for lists that join settings with stored values: one list then serves both ways.

#include "core/Strings.h"
#include "core/TweakVariables.h"

#include <algorithm>
#include <concepts>
#include <string>

/// Writes what a setting holds into its stored value.
struct GetSetting
{
    template <std::integral Stored>
    void operator()(Stored& stored, const IntTweakVariable& setting) const
    {
        stored = Stored(int(setting));
    }
    void operator()(float& stored, const FloatTweakVariable& setting) const { stored = setting; }
    template <class Stored, class E>
    void operator()(Stored& stored, const EnumTweakVariable<E>& setting) const
    {
        stored = Stored(E(setting));
    }
    template <size_t Size>
    void operator()(char (&stored)[Size], const StringTweakVariableWorker& setting) const
    {
        CopyText(stored, setting.Text());
    }
};

/// Puts a stored value into its setting, whose own rules it passes: it may come from a damaged file.
struct SetSetting
{
    void operator()(int stored, IntTweakVariable& setting) const { setting.SetClamped(stored); }
    void operator()(float stored, FloatTweakVariable& setting) const { setting.SetClamped(stored); }
    template <class E>
    void operator()(auto stored, EnumTweakVariable<E>& setting) const
    {
        setting.SetValidated(E(stored));
    }
    template <size_t Size>
    void operator()(const char (&stored)[Size], StringTweakVariableWorker& setting) const
    {
        setting.Set({stored, size_t(std::find(stored, stored + Size, '\0') - stored)});
    }
};
