#include "formats/native/scratch_folder.h"

#include "foundation/user_folders.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <cstdlib>
#include <filesystem>

ScratchFolder::ScratchFolder()
{
    std::string name = NativePath(GetTempFilePath(L"_exu-XXXXXX", false).GetPath());
    if (mkdtemp(name.data()))
        path.SetPath(FromUtf8(name));
}

ScratchFolder::~ScratchFolder()
{
    std::error_code ignored;
    if (!path.IsEmpty())
        std::filesystem::remove_all(NativePath(path.GetPath()), ignored);
}
