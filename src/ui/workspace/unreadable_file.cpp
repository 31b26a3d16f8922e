#include "ui/workspace/unreadable_file.h"

#include "platform/system/files.h"
#include "platform/system/text.h"
#include "resources/texts.h"
#include "ui/toolkit/message_box.h"

#include <cerrno>
#include <cstring>
#include <fstream>

void ShowUnreadableFile(CVX_Window owner, const CVX_FilePath& file)
{
    if (const std::ifstream stream(NativePath(file.GetPath())); !stream)
        ShowErrorMessageById(owner, text::Error, text::UnableToRead, file.GetPath(), FromUtf8(std::strerror(errno)));
    else
        ShowErrorMessageById(owner, text::Error, text::CouldNotBeRead, file.GetFileName());
}
