#!/usr/bin/env bash
# Builds the game and starts it. Arguments are settings, such as: ./play.sh vmode/windowed=true
# ./play.sh launcher starts the launcher instead.
set -euo pipefail
cd "$(dirname "$0")"
. tools/prepare.sh

install_packages
configure build
cmake --build build --target game

# The programs keep profiles, replays, ghosts and settings beside themselves. So they run in a folder of the player's
# own, which outlives the build and which no test touches.
own=${XDG_DATA_HOME:-~/.local/share}/tarvex
if [ ! -e "$own" ]; then
    mkdir -p "$own"
    for kept in save ghost soundtracks tarvex.cfg controls.cfg; do # they used to be in the build
        [ ! -e "build/game/$kept" ] || mv "build/game/$kept" "$own"
    done
fi
cp -f build/game/{tarvex,launcher} "$own"
ln -sf "$PWD"/build/game/{pcdata,tarvex_defaults.cfg,tarvex_pc.cfg} "$own"

program=tarvex
if [ "${1-}" = launcher ]; then
    program=launcher
    shift
fi
exec "$own/$program" "$@"
