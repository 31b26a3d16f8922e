// Icons, cursors and pictures.
#pragma once

#include "platform/system/rect.h"

#include <filesystem>
#include <map>
#include <string>
#include <vector>

struct Drawing {
    int id;
    std::filesystem::path file;
};
// The files of the folder, whose names begin with their numbers, in the order of their names.
std::vector<Drawing> ListDrawings(const std::filesystem::path& folder);

// Drawings become pictures of points, those of icons and cursors for screens of factor 1 and 2. They are drawn again
// only when their file is newer than what `cache` holds.
void AddDrawings(std::map<std::string, std::string>& module, const std::filesystem::path& resources,
                 const std::filesystem::path& cache, const std::map<int, POINT>& hot_spots);
