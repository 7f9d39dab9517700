#!/bin/sh
# copy.sh CHECK FROM TO: puts the settings beside the program. What a player has chosen is never written over.
set -e
"$1" "$2"
cp "$2/tarvex_pc.cfg" "$3"
[ -e "$3/tarvex.cfg" ] || cp "$2/tarvex.cfg" "$3"
