#!/usr/bin/env bash
# Builds the game and starts it. Words are settings, such as: ./play.sh vmode/windowed=true
set -euo pipefail
cd "$(dirname "$0")"
. tools/prepare.sh

install_packages
configure build
cmake --build build --target game
exec build/game/tarvex "$@"
