#!/bin/sh
# copy.sh FROM TO: puts the settings beside the program. What a player has chosen is never written over.
set -e
cp "$1/tarvex_pc.cfg" "$2"
[ -e "$2/tarvex.cfg" ] || cp "$1/tarvex.cfg" "$2"
