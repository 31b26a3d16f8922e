// Finds the numbers of resources that the program's sources use and the resources don't have.
#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>

using KnownIds = std::map<std::string, std::set<int>>; // by "string", "icon", "menu" and so on

void ReportUnknownIds(const std::filesystem::path& sources, const KnownIds& known);
