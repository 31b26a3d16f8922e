// Makes a dialog's template from its lines. Items with "at" stand where they are told, in dialog units; all others are
// laid out in rows and columns, as wide as their texts need in the language of the module.
//
//   dialog 870 "Path Offset"
//     form                          # columns as wide as their widest item
//       row
//         label - "Offset:"
//         edit 1599 w40
//     check 1169 "Inset Offset"
//     row right
//       button 1 "OK" default
#pragma once

#include "platform/windows/resource_data.h"
#include "source.h"
#include "translation.h"

DialogTemplate LayOutDialog(const SourceLine& dialog, int id, Translation&);
