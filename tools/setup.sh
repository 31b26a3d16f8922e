#!/bin/bash
# Installs what the project builds and tests with (Debian 12). Does nothing where nothing is missing.
set -euo pipefail
packages=(
  # tools
  ccache cmake g++ mold ninja-build pkg-config libbenchmark-dev libgtest-dev locales
  # tests with real windows
  xvfb xauth xdotool openbox dbus-x11 fonts-dejavu-core fonts-liberation librsvg2-bin
  # documents, pictures, geometry
  libcairo2-dev libcrypto++-dev libexif-dev libexpat1-dev libfontconfig-dev libfreetype-dev libgif-dev
  libjpeg62-turbo-dev liblcms2-dev libminizip-dev libpng-dev libpolyclipping-dev libsqlite3-dev libtiff-dev
  libxml2-dev zlib1g-dev
  # windows
  libgtk-3-dev
)
root=()
[ "$(id -u)" = 0 ] || root=(sudo)

present=" $(dpkg-query -W -f '${Package}:${db:Status-Status} ' "${packages[@]}" 2>/dev/null || true)"
missing=()
for p in "${packages[@]}"; do
  [[ $present == *" $p:installed "* ]] || missing+=("$p")
done
if [ ${#missing[@]} -gt 0 ]; then
  echo "Installing ${#missing[@]} packages: ${missing[*]}"
  for try in {1..60}; do # another update may hold the lock
    "${root[@]}" apt-get update -q && break
    sleep 5
  done
  "${root[@]}" env DEBIAN_FRONTEND=noninteractive \
    apt-get -o DPkg::Lock::Timeout=300 install -y -q --no-install-recommends "${missing[@]}"
fi

# Tests run once more with a German number format.
if ! locale -a | grep -qx de_DE.utf8; then
  echo "Installing the language de_DE.UTF-8"
  "${root[@]}" localedef -i de_DE -f UTF-8 de_DE.UTF-8
fi
