#pragma once
// What menus, race overlays and title cards are made of: flat shapes, sprites, texts, and the screens that hold them.
//
//     Draw2D.h          the 2D modes and the screen's own units
//     Shapes.h          bars, boxes and lines in one colour or two
//     Sprites.h         pictures, and the icons of keys that appear in texts
//     Font.h            the font and its measures
//     Text.h            printing, wrapping and aligning texts
//     TimeFormats.h     lap times and gaps as texts
//     Look.h            colours, sizes and everything that pages are put together from
//     Screen.h          pages in their layers, and who steers them
//     MenuScreen.h      full pages, and menus
//     MenuList.h        lists of choices
//     MenuValues.h      settings as rows of a menu, and the popups that change them
//     Alert.h           questions and messages
//     TextPages.h       popups in which a player types; TextEntry.h is the grid of letters
//     ViewerSpin.h      how models turn on a page
//     EngineTexts.h     what the graphics engine has to say
//     LoadingPicture.h  what is there while a mode loads
//
// Rules of the house:
// - The screen is 1 wide and 0.75 high, y down; a wide picture shows an eighth more on both sides, and more beyond
//   16:9.
// - Drawing happens between the first shape and End2D(); shapes and pictures change the 2D mode by themselves.
// - All alphas are multiplied by UiAlpha, which fades a screen as a whole.
