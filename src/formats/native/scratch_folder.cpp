#include "formats/native/scratch_folder.h"

#include "foundation/user_folders.h"
#include "platform/files.h"
#include "platform/text.h"

#include <cstdlib>

ScratchFolder::ScratchFolder()
{
    std::string name = NativePath(GetTempFilePath(L"_exu-XXXXXX", false).GetPath());
    if (mkdtemp(name.data()))
        path.SetPath(FromUtf8(name));
}

ScratchFolder::~ScratchFolder()
{
    path.DeleteFolderContents(true);
    path.RemoveFolder();
}
