// What a player calls the controls of a device.

#include "input/ControlMaps.h"

using namespace platform;

/// The English name, as "controls.cfg" has it, then German, Spanish, French, Italian and Japanese; for keys, what is
/// printed on them in that country. Names that are not here are the same everywhere, and what follows a word stays:
/// "Axis 2". "Left stick" comes before "Left".
static constexpr const char* words[][6] = {
    {"Return", "Enter", "Intro", "Entrée", "Invio", "Enter"},
    {"Escape", "Esc", "Esc", "Échap", "Esc", "Esc"},
    {"Backspace", "Rücktaste", "Retroceso", "Retour", "Backspace", "Backspace"},
    {"Space", "Leertaste", "Espacio", "Espace", "Spazio", "スペース"},
    {"Caps Lock", "Feststelltaste", "Bloq Mayús", "Verr Maj", "Bloc Maiusc", "Caps Lock"},
    {"Print Screen", "Druck", "Impr Pant", "Impr écran", "Stamp", "Print Screen"},
    {"Scroll Lock", "Rollen", "Bloq Despl", "Arrêt défil", "Bloc Scorr", "Scroll Lock"},
    {"Num Lock", "Num", "Bloq Num", "Verr Num", "Bloc Num", "Num Lock"},
    {"Pause", "Pause", "Pausa", "Pause", "Pausa", "Pause"},
    {"Insert", "Einfg", "Insert", "Inser", "Ins", "Insert"},
    {"Delete", "Entf", "Supr", "Suppr", "Canc", "Delete"},
    {"Home", "Pos 1", "Inicio", "Début", "Inizio", "Home"},
    {"End", "Ende", "Fin", "Fin", "Fine", "End"},
    {"Page Up", "Bild hoch", "Re Pág", "Page préc", "Pag su", "Page Up"},
    {"Page Down", "Bild runter", "Av Pág", "Page suiv", "Pag giù", "Page Down"},
    {"Left Ctrl", "Strg links", "Ctrl izq.", "Ctrl gauche", "Ctrl sinistro", "左 Ctrl"},
    {"Right Ctrl", "Strg rechts", "Ctrl dcho.", "Ctrl droit", "Ctrl destro", "右 Ctrl"},
    {"Left Shift", "Umschalt links", "Mayús izq.", "Maj gauche", "Maiusc sinistro", "左 Shift"},
    {"Right Shift", "Umschalt rechts", "Mayús dcho.", "Maj droite", "Maiusc destro", "右 Shift"},
    {"Left Alt", "Alt", "Alt", "Alt", "Alt", "左 Alt"},
    {"Right Alt", "Alt Gr", "Alt Gr", "Alt Gr", "Alt Gr", "右 Alt"},
    {"Keypad Enter", "Num Enter", "Num Intro", "Num Entrée", "Num Invio", "テンキー Enter"},
    {"Keypad", "Num", "Num", "Num", "Num", "テンキー"},
    {"Left stick", "Linker Stick", "Stick izq.", "Stick gauche", "Stick sinistro", "左スティック"},
    {"Right stick", "Rechter Stick", "Stick dcho.", "Stick droit", "Stick destro", "右スティック"},
    {"Left shoulder", "Linker Bumper", "Botón sup. izq.", "Bumper gauche", "Dorsale sinistro",
     "左ショルダー"},
    {"Right shoulder", "Rechter Bumper", "Botón sup. dcho.", "Bumper droit", "Dorsale destro",
     "右ショルダー"},
    {"Left trigger", "Linker Trigger", "Gatillo izq.", "Gâchette gauche", "Grilletto sinistro", "左トリガー"},
    {"Right trigger", "Rechter Trigger", "Gatillo dcho.", "Gâchette droite", "Grilletto destro",
     "右トリガー"},
    {"Up", "Hoch", "Arriba", "Haut", "Su", "上"},
    {"Down", "Runter", "Abajo", "Bas", "Giù", "下"},
    {"Left", "Links", "Izquierda", "Gauche", "Sinistra", "左"},
    {"Right", "Rechts", "Derecha", "Droite", "Destra", "右"},
    {"Button", "Knopf", "Botón", "Bouton", "Pulsante", "ボタン"},
    {"Axis", "Achse", "Eje", "Axe", "Asse", "軸"},
    {"Hat", "Steuerkreuz", "Cruceta", "Croix", "Croce", "ハット"},
};

/// The name before it is translated.
static std::string PlainName(DeviceKind kind, int control)
{
    const std::string name = ControlName(kind, control);
    if (kind == DeviceKind::Keyboard && name.size() == 1)
        if (const std::string printed = KeyLabel(control); !printed.empty())
            return printed;
    return name;
}

std::string ControlText(DeviceKind kind, int control, const Language& language)
{
    if (control == NoControl)
        return "-";
    std::string name = PlainName(kind, control);
    const auto column = &language - AllLanguages().data();
    for (const auto& word : words)
        if (const size_t length = std::string_view(word[0]).size();
            name.starts_with(word[0]) && (name.size() == length || name[length] == ' '))
            return name.replace(0, length, word[column]);
    return name;
}
