#!/bin/bash
# Installs what the project builds and tests with (Debian 12). Does nothing where nothing is missing.
set -euo pipefail
packages=(
  # tools
  ccache cmake g++ mold ninja-build pkg-config libbenchmark-dev libgtest-dev librsvg2-bin locales
  # tests with real windows
  xvfb xdotool openbox fonts-dejavu-extra fonts-liberation fonts-dancingscript
  # documents, pictures, geometry
  libcairo2-dev libcrypto++-dev libexif-dev libexpat1-dev libfontconfig-dev libfreetype-dev libgif-dev
  libjpeg62-turbo-dev liblcms2-dev libminizip-dev libpng-dev libpolyclipping-dev libsqlite3-dev libtiff-dev
  libopencv-core-dev libopencv-imgproc-dev libpotrace-dev libxml2-dev zlib1g-dev
  libqrcodegencpp-dev libzint-dev libpodofo-dev libssl-dev poppler-data
  # tests read the codes back
  zbar-tools
  # and measure what is printed
  poppler-utils
  # machines and the network
  libavahi-compat-libdnssd-dev libbluetooth-dev libcups2-dev libcurl4-openssl-dev libftdi1-dev libudev-dev
  libusb-1.0-0-dev
  # windows
  libgtk-3-dev libjavascriptcoregtk-4.1-dev libwebkit2gtk-4.1-dev libsane-dev shared-mime-info
)
command -v npm >/dev/null || packages+=(npm) # fetches the library for DWG drawings
root=()
[ "$(id -u)" = 0 ] || root=(sudo)

present=" $(dpkg-query -W -f '${Package}:${db:Status-Status} ' "${packages[@]}" 2>/dev/null || true)"
missing=()
for p in "${packages[@]}"; do
  [[ $present == *" $p:installed "* ]] || missing+=("$p")
done
if [ ${#missing[@]} -gt 0 ]; then
  echo "Installing, which may take some minutes: ${missing[*]}"
  for try in {1..60}; do # another program may be at the lists
    answer=$("${root[@]}" env LC_ALL=C apt-get update -q 2>&1) && break
    [[ $answer == *"Could not get lock"* ]] || { echo "$answer" && break; } # the old lists may do
    sleep 5
  done
  "${root[@]}" env DEBIAN_FRONTEND=noninteractive \
    apt-get -o DPkg::Lock::Timeout=300 install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
fi

# Tests run once more with a German number format.
if [[ $(locale -a) != *de_DE.utf8* ]]; then
  echo "Installing the language de_DE.UTF-8"
  "${root[@]}" localedef -i de_DE -f UTF-8 de_DE.UTF-8
fi
