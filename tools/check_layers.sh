#!/bin/bash
# Names what the compiler lets pass: each #include that reaches past the libraries a source file's own library names,
# each window handle and message above ui/toolkit, and each bare number that has a name.
# The argument: a file with a line "folder: named libraries" for each library.
set -euo pipefail
cd "$(dirname "$0")/.."

faults=0
refuse() { # <pattern> <where it may stand> <what to do> <folder>...
  local pattern=$1 allowed=$2 advice=$3
  if grep -rnE "$pattern" "${@:4}" --include=*.h --include=*.cpp | grep -vE "^($allowed)"; then
    echo "$advice"
    faults=1
  fi
}

handles='HWND|HMENU|LRESULT|WPARAM|LPARAM|NMHDR|MSG|WM_[A-Z]+|(Send|Post)MessageW|GetDlgItem|ShowWindow|EnableWindow'
handles+='|SetWindowPos|MoveWindow|(Set|Get)WindowTextW|SetTimer|KillTimer|GetNextDlgTabItem'
handles+='|(SB|TB|CB|LB|BM|EM|TVM|LVM|WS|BS|ES|SS|SW|SWP)_[A-Z]+'
headers='controls/controls|printing/printing|windows/(window|dialog|menu)'
refuse "\b($handles)\b|\bGetWindow\(\)|#include \"platform/($headers)\.h\"" src/ui/toolkit/ \
  "Windows are the toolkit's: see ui/toolkit/window.h and dialog.h." src/ui

refuse '\b(Text|Icon|Cursor|Picture|Menu|Dialog|Accelerators|Item)Id>?( \w+)?[({] ?[0-9]' src/platform/ \
  'What lies in resources/ goes by its name: see resources/README.md.' src
refuse '\bNamesItem\(' 'src/ui/(toolkit/item_id|command_ids|cut/cut_context|main_window/bars/tool_palette)\.h:' \
  'Items have their names in resources/dialogs.' src/ui
refuse '\bcase [0-9]{3,}:' - 'A number of a resource or a command has a name.' src/ui
refuse '\bBrand>?[({] ?[0-9]|\bbrand(\.id)? [=!]= [0-9]' src/cutting/catalogue/ \
  'Brands have names: see cutting/catalogue/brand.h.' src
refuse '(GetCurrentModel\(\)|\bmodel_index_|\bmodel) [=!]= [0-9]' - \
  'Models have names: see cutting/catalogue/brand_models.h.' src
[ $faults = 0 ] || exit 1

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
