// What is sent to the online account when a project is shared.
#pragma once

class CVX_FilePath;
class CVX_VornDigiFile;
struct CVX_VornProjectInfo;

void DescribePackage(const CVX_VornProjectInfo& info, CVX_VornDigiFile& package); // its prices, texts and pictures
int DrawArchiveNumber();                                                          // of five digits

// Makes the package in the folder, from the document that the information names, and notes there where it is. False
// for patterns and fonts, which are not shared as projects, and when something that belongs to it can't be read.
bool BuildUploadPackage(CVX_VornProjectInfo& info, const CVX_FilePath& folder);
