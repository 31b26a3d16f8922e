#!/bin/bash
# Runs a test program on a display of its own, with a window manager.
set -euo pipefail
export NO_AT_BRIDGE=1 # no accessibility bus is there to connect to
export GSETTINGS_BACKEND=memory

# The server itself finds a free number, so that several can start at once; it ends with this script. It doesn't start
# anew when its last client has gone, which would turn away the next one. Keys don't repeat: on a busy machine, a released
# one may look held.
exec {number}< <(exec setpriv --pdeathsig TERM Xvfb -r -noreset -displayfd 1 -screen 0 1280x800x24 2>/dev/null)
read -r display <&"$number"
export DISPLAY=:$display

openbox --config-file "$(realpath "$(dirname "$0")")/openbox.xml" >/dev/null 2>&1 &
for try in {1..500}; do # until it manages
  xdotool get_desktop >/dev/null 2>&1 && break
  sleep 0.02
done
setxkbmap us -variant intl -option compose:menu # with dead keys
"$@"
