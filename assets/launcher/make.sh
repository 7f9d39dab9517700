#!/bin/sh
# make.sh TOPNG DRAWN FONTS TO: makes what the launcher shows from the drawn textures, and the publisher's pages
set -e
mkdir -p "$4"
cp "$(dirname "$0")"/pages/* "$4"
"$1" "$2/picture.tex" "$4/picture.png"
"$1" "$2/tarvex_icon.tex" "$4/icon.png"
cp "$3/saira.woff2" "$3/LICENSE.txt" "$4"
