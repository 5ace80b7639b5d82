#!/usr/bin/env bash
# Compiles every Windows source, and runs the tests of the platform and the expected digests under Wine. It needs
# none of the libraries of windows-libraries.sh. Arguments go to ctest.
set -euo pipefail
cd "$(dirname "$0")/.."
scripts/packages.sh g++-mingw-w64-x86-64-posix libz-mingw-w64-dev googletest wine wine64

[ -e build/build.ninja ] || cmake --preset release -DVH_TESTS=OFF -DVH_BENCH=OFF >/dev/null
cmake --build --preset release --target vhdemo
build/bin/vhdemo build/test-installation

cmake --preset windows -DVH_CORE_ONLY=ON >/dev/null
cmake --build --preset windows

# A Windows of our own, which needs no display and asks for no downloads.
export WINEPREFIX=$PWD/build/windows/wine WINEDEBUG=-all WINEDLLOVERRIDES='mscoree,mshtml=' LC_ALL=C.UTF-8
unset DISPLAY WAYLAND_DISPLAY
mkdir -p "$WINEPREFIX"
# Wine's services would otherwise start with the first test, and ctest would wait for them to close its pipe.
wineserver --kill || true
wineserver --persistent
trap 'wineserver --kill' EXIT
wine wineboot --init >build/windows/wine.log 2>&1
ctest --test-dir build/windows --output-on-failure --timeout 300 -j "$(nproc)" "$@"
