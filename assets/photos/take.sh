#!/bin/sh
# take.sh PHOTO GAME FOLDER: takes the photographs of scenes.txt. Those that come out as before keep their time, so that
# no drawing is remade for them. Drawn without the graphics card, they are the same on every machine.
set -e
LIBGL_ALWAYS_SOFTWARE=1 SDL_VIDEODRIVER=offscreen "$1" "$2" "$(dirname "$0")/scenes.txt" "$3/new" size=1920x1080 >/dev/null
for photo in "$3"/new/*.png; do
    cmp -s "$photo" "$3/$(basename "$photo")" || cp "$photo" "$3"
done
