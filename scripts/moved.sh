#!/usr/bin/env bash
# moved.sh FOLDER: was this build folder set up before the clone was renamed or copied? It still names the old place,
# and would build what lies there.
old=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$1/CMakeCache.txt" 2>/dev/null)
[ -n "$old" ] && ! [ "$old" -ef . ]
