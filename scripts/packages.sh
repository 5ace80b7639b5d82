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

if [ "$(id -u)" -eq 0 ]; then
  echo "installing ${missing[*]}"
  apt-get update -qq
  DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
else
  echo "These packages are missing. Install them, then run this again:" >&2
  echo "  sudo apt-get install ${missing[*]}" >&2
  exit 1
fi
