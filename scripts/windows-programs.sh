#!/usr/bin/env bash
# Builds vhclient.exe and vhserver.exe in build/windows/bin. The first run makes the libraries that they link.
set -euo pipefail
cd "$(dirname "$0")/.."
scripts/windows-libraries.sh
cmake --preset windows -DVH_WERROR=OFF >/dev/null
cmake --build --preset windows --target vhclient vhserver
echo "Keep the two together: $PWD/build/windows/bin/{vhclient,vhserver}.exe"
