// The files of a project's help, as its document holds them and as they are shown.
#pragma once

#include <string>

class CVX_FilePath;
struct CVX_VornProjectInfo;

bool HasAllHelpFiles(const CVX_VornProjectInfo& info);
// All files in one block; those that are gone are empty there.
std::string WriteHelpFiles(const CVX_VornProjectInfo& info);
// Unpacks them into the folder. Replaces the list of files, up to the first record that is damaged.
void ReadHelpFiles(CVX_VornProjectInfo& info, std::string block, const CVX_FilePath& folder);

// Puts the help into the folder, to be looked at: a text becomes the page "index.html". False when there is none, or
// no room for it.
bool WriteHelpIndexHtml(const CVX_VornProjectInfo& info, const CVX_FilePath& folder);
