// The help of a project, as its document holds it: a text, or files in one block.
#pragma once

#include "foundation/xml/element.h"

#include <string>
#include <string_view>

struct CVX_VornProjectInfo;

// From the element "project_help". Files are written into the folder, which is made when there are any.
void ReadHelp(CVX_VornProjectInfo& info, const CVX_XmlElement& element, const CVX_FilePath& folder);

std::string WriteHelpFiles(const CVX_VornProjectInfo& info);
// Replaces the list of files, up to the first record that is damaged.
void ReadHelpFiles(CVX_VornProjectInfo& info, std::string block, const CVX_FilePath& folder);
