#!/bin/sh
# Takes the photographs of scenes.txt anew: take.sh [NAME...]. The game must have been built.
set -e
cd "$(dirname "$0")/../../.."
SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy build/tools/photo build/game assets/pictures/photos/scenes.txt \
    assets/pictures/photos "$@" size=1920x1080
