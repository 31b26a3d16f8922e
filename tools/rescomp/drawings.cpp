#include "drawings.h"

#include "platform/system/system.h"
#include "platform/system/text.h"
#include "platform/windows/resource_data.h"
#include "source.h"

#include <fstream>
#include <set>
#include <sstream>

namespace fs = std::filesystem;

namespace {

std::string ReadBytes(const fs::path& file)
{
    std::ifstream stream(file, std::ios::binary);
    std::ostringstream bytes;
    bytes << stream.rdbuf();
    return bytes.str();
}

std::string DrawAtFactor(const fs::path& file, int factor, const fs::path& cache)
{
    if (file.extension() == ".png")
        return factor == 1 ? ReadBytes(file) : std::string();
    const fs::path folder = cache / file.parent_path().filename();
    const fs::path kept = folder / (file.stem().string() + "@" + std::to_string(factor) + ".png");
    std::error_code missing;
    if (const auto time = fs::last_write_time(kept, missing); missing || time < fs::last_write_time(file)) {
        const ProgramResult result = RunProgram(
            {L"rsvg-convert", L"--zoom", std::to_wstring(factor), L"--format", L"png", FromUtf8(file.string())}, {},
            60000);
        if (result.exit_code != 0 || result.output.empty()) {
            ReportError(file, 1, "can't be drawn");
            return {};
        }
        fs::create_directories(folder);
        std::ofstream(kept, std::ios::binary) << result.output;
    }
    return ReadBytes(kept);
}

} // namespace

std::vector<Drawing> ListDrawings(const fs::path& folder)
{
    std::set<fs::path> files;
    if (fs::is_directory(folder)) {
        for (const auto& entry : fs::directory_iterator(folder)) {
            if (entry.path().extension() != ".txt")
                files.insert(entry.path());
        }
    }
    std::vector<Drawing> drawings;
    std::set<int> taken;
    for (const fs::path& file : files) {
        const std::string name = file.stem().string();
        const auto id = ParseInteger(name.substr(0, name.find('-')));
        if (!id)
            ReportError(file, 1, "the name must begin with a number");
        else if (!taken.insert(*id).second)
            ReportError(file, 1, "another file has this number");
        else
            drawings.push_back({*id, file});
    }
    return drawings;
}

void AddDrawings(std::map<std::string, std::string>& module, const fs::path& resources, const fs::path& cache,
                 const std::map<int, POINT>& hot_spots)
{
    for (const char* type : {"icon", "cursor"}) {
        for (const Drawing& drawing : ListDrawings(resources / (std::string(type) + "s"))) {
            PictureData picture;
            if (const auto spot = hot_spots.find(drawing.id); std::string(type) == "cursor" && spot != hot_spots.end())
                picture.hot_spot = spot->second;
            for (int factor = 1; factor <= 2; factor++)
                picture.png[factor - 1] = DrawAtFactor(drawing.file, factor, cache);
            module[ResourceKey(FromUtf8(type), std::to_wstring(drawing.id))] = EncodePicture(picture);
        }
    }
    for (const Drawing& drawing : ListDrawings(resources / "pictures")) {
        module[ResourceKey(L"GFXX", std::to_wstring(drawing.id))] = DrawAtFactor(drawing.file, 1, cache);
        module[ResourceKey(L"GFXX_FINE", std::to_wstring(drawing.id))] = DrawAtFactor(drawing.file, 2, cache);
    }
}
