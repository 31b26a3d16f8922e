#!/bin/bash
# Names each #include that reaches past the libraries a source file's own library names, and each window handle and
# message above ui/toolkit.
# The argument: a file with a line "folder: named libraries" for each library.
set -euo pipefail
cd "$(dirname "$0")/.."

handles='HWND|HMENU|LRESULT|WPARAM|LPARAM|NMHDR|MSG|WM_[A-Z]+|(Send|Post)MessageW|GetDlgItem|ShowWindow|EnableWindow'
handles+='|SetWindowPos|MoveWindow|(Set|Get)WindowTextW|SetTimer|KillTimer'
if grep -rnE "\b($handles)\b|#include \"platform/(controls/controls|windows/(window|dialog|menu))\.h\"" \
  src/ui --include=*.h --include=*.cpp | grep -v "^src/ui/toolkit/"; then
  echo "Windows are the toolkit's: see ui/toolkit/window.h and dialog.h."
  exit 1
fi

grep -rnE '^#include "' src --include=*.h --include=*.cpp | awk -F: -v layers="$1" '
  BEGIN {
    while ((getline line < layers) > 0) {
      colon = index(line, ":")
      folder = substr(line, 1, colon - 1)
      names[folder] = " " folder " " substr(line, colon + 1) " "
      gsub(";", " ", names[folder])
    }
  }
  function library(path,   parts, n, i, name, found) {
    n = split(path, parts, "/")
    for (i = 1; i < n; i++) {
      name = i == 1 ? parts[1] : name "/" parts[i]
      if (name in names) found = name
    }
    return found
  }
  {
    split($3, quoted, "\"")
    own = library(substr($1, 5))
    other = library(quoted[2])
    if (own != "" && other != "" && index(names[own], " " other " ") == 0) {
      print $1 ":" $2 ": " own " does not name " other
      faults++
    }
  }
  END { exit faults > 0 }'
