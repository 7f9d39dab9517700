#!/bin/sh
# copy.sh CHECK FROM TO: puts the settings beside the program. tarvex.cfg is the player's.
set -e
"$1" "$2"
cp "$2"/*.cfg "$3"
