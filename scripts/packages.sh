#!/usr/bin/env bash
# Sees to it that the packages that the programs need are there, and those named as arguments. Root gets
# them installed; everybody else gets the one command to run.
set -euo pipefail

packages=(cmake ninja-build g++ pkg-config ccache mold zlib1g-dev libturbojpeg0-dev libssl-dev nlohmann-json3-dev
  libsdl2-dev libgl1-mesa-dri libstb-dev fonts-roboto-unhinted
  libopus-dev libmpg123-dev libflac-dev libvorbis-dev
  libavformat-dev libavcodec-dev libswscale-dev libswresample-dev libsecret-1-dev
  "$@")

missing=()
for package in "${packages[@]}"; do
  dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
done
[ ${#missing[@]} -eq 0 ] && exit 0

if [ "$(id -u)" -ne 0 ]; then
  echo "These packages are missing. Install them, then run this again:" >&2
  echo "  sudo apt-get install ${missing[*]}" >&2
  exit 1
fi

# A machine that has just started is often busy with updates of its own.
log=$(mktemp)
waitingForOthers() {
  local said=
  until "$@" 2>"$log"; do
    if ! grep -q 'Could not get lock\|Unable to lock' "$log"; then
      cat "$log" >&2
      return 1
    fi
    [ -n "$said" ] || echo "Another program is installing packages. This goes on when it has finished." >&2
    said=yes
    sleep 5
  done
}
policy=/usr/sbin/policy-rc.d
trap 'rm -f "$log"; [ -z "${ownPolicy:-}" ] || rm -f "$policy"' EXIT

echo "Installing what the build needs, once: ${missing[*]}"
if [ -t 1 ]; then  # Somebody watches: apt shows how far it is.
  quiet=()
  output=/dev/stdout
else
  quiet=(-qq)
  output=/dev/null
fi
waitingForOthers apt-get "${quiet[@]}" update

# The tests run servers of their own. Debian would start its web server now and at each boot.
if [ ! -e "$policy" ]; then
  ownPolicy=yes
  printf '#!/bin/sh\nexit 101\n' >"$policy"
  chmod +x "$policy"
fi
DEBIAN_FRONTEND=noninteractive waitingForOthers \
  apt-get "${quiet[@]}" install -y --no-install-recommends "${missing[@]}" >"$output"
case " ${missing[*]} " in
  *" nginx-light "*) update-rc.d nginx disable >/dev/null 2>&1 || true ;;
esac
