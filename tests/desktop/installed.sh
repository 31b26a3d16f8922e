#!/bin/bash
# installed.sh BUILD COMMAND...: installs into a new prefix, checks that nothing is missing, and runs the command.
set -euo pipefail
build=$1
prefix=$(mktemp -d)
trap 'rm -rf "$prefix"' EXIT
cmake --install "$build" --prefix "$prefix" >/dev/null
for folder in "$build"/bin/*/; do
  ls "$prefix/lib/orvelle/$(basename "$folder")"/* >/dev/null
done
grep -q '"0403".*"6001".*uaccess' "$prefix/lib/udev/rules.d/70-orvelle.rules"
grep -q 'x-orvelle-project:\*.plenar' "$prefix/share/mime/globs2"
INSTALLED_PROGRAM=$prefix/bin/orvelle "${@:2}"
