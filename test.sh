#!/usr/bin/env bash
# Builds everything and runs every test, the readers of outside bytes under the sanitizers as well.
set -euo pipefail
cd "$(dirname "$0")"
. tools/prepare.sh

install_packages
configure build
cmake --build build
configure build/sanitized -DSANITIZE=ON -DCMAKE_BUILD_TYPE=Debug -DCMAKE_CXX_FLAGS_DEBUG=-O1
cmake --build build/sanitized --target sanitized
ctest --test-dir build --output-on-failure -j "$(nproc)"
