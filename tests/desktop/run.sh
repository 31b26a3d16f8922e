#!/bin/bash
# Runs a test program on a display of its own, with a window manager.
set -euo pipefail
export NO_AT_BRIDGE=1 # no accessibility bus is there to connect to
exec xvfb-run --auto-servernum --server-args="-screen 0 1280x800x24" bash -c '
  openbox >/dev/null 2>&1 &
  manager=$!
  for try in {1..500}; do # until it manages
    xdotool get_desktop >/dev/null 2>&1 && break
    sleep 0.02
  done
  setxkbmap us -variant intl -option compose:menu # with dead keys
  result=0
  "$@" || result=$?
  kill $manager
  wait $manager 2>/dev/null || true
  exit $result' run "$@"
