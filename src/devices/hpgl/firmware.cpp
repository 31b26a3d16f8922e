#include "devices/hpgl/firmware.h"

#include "foundation/file_path.h"
#include "platform/system/files.h"

namespace hpgl {

// "PGZINGA", a header, two or more ';', then 'P' and the program
std::optional<Firmware> ReadFirmware(const CVX_FilePath& path)
{
    constexpr uint64_t largest = 64 << 20;
    const std::optional<std::string> file = ReadWholeFile(path.GetPath(), largest);
    if (!file)
        return std::nullopt;
    const size_t marker = file->find("PGZINGA");
    const size_t separator = file->find(";;", marker);
    const size_t program = file->find_first_not_of(';', separator);
    if (program == std::string::npos || (*file)[program] != 'P')
        return std::nullopt;
    return Firmware{file->substr(marker, separator + 1 - marker), file->substr(program - 2)};
}

} // namespace hpgl
