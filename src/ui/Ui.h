#pragma once
// What menus, race overlays and title cards are made of: flat shapes, sprites, texts, and the screens that hold them.
//
//     Draw2D.h          the 2D modes and the screen's own units
//     Shapes.h          bars, boxes and lines in one colour or two
//     Sprites.h         pictures, and the icons of keys that stand in texts
//     Font.h            the font and its measures
//     Text.h            printing, wrapping and aligning texts
//     TimeFormats.h     lap times and gaps as texts
//     EngineTexts.h     what the graphics engine has to say
//     LoadingPicture.h  what is there while a mode loads
//
// Rules of the house:
// - The screen is 1 wide and 0.75 high, y down; a widescreen picture shows an eighth more on both sides.
// - Drawing happens between the first shape and End2D(); shapes and pictures change the 2D mode by themselves.
// - All alphas are multiplied by UiAlpha, which fades a screen as a whole.
