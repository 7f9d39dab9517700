// Settings that nothing reads any more. Files and command lines of players may still name them.

#include "core/TweakVariables.h"

static IntTweakVariable padPlayers{"ui/lobbyscreen/pad_players", 16};

static FloatTweakVariable measures[] = {
    {"frontend/track_info_bars/cheats_font", 18},
    {"frontend/track_info_bars/cheats_x", 0.5f},
    {"frontend/track_info_bars/cheats_y", 0.219f},
    {"frontend/track_info_bars/round_status_height", 0.1172f},
    {"frontend/track_info_bars/track_variations_height", 0.1132f},
    {"ui/friendsscreen/commentator_x", -0.015f},
    {"ui/friendsscreen/tarvexlogosize", 0.1238f},
    {"ui/lobbyscreen/arrow_x", 0.3405f},
    {"ui/lobbyscreen/arrow_y1", 0.2054f},
    {"ui/lobbyscreen/arrow_y2", 0.573f},
    {"ui/lobbyscreen/notalk_iconsize", 0.012f},
    {"ui/lobbyscreen/playerranknameoffset", 0.11f},
    {"ui/lobbyscreen/playerrankfontsize", 12},
    {"ui/lobbyscreen/playerrankx", 0.08f},
    {"ui/lobbyscreen/playervoicex", 0.4757f},
    {"ui/lobbyscreen/talking_iconsize", 0.015f},
    {"ui/lobbyscreen/tarvexlogosize", 0.1238f},
    {"ui/lobbyscreen/windowheight", 0.3434f},
    {"ui/lobbyscreen/windowheight2", 0.375f},
};
