#include "ui/workspace/unreadable_file.h"

#include "platform/system/cancel.h"
#include "platform/system/disk_call.h"
#include "platform/system/files.h"
#include "platform/system/text.h"
#include "resources/strings/main_window.h"
#include "ui/toolkit/message_box.h"

#include <cerrno>
#include <cstring>
#include <fstream>

void ShowUnreadableFile(CVX_Window owner, const CVX_FilePath& file)
{
    const auto find_reason = [&] {
        const CancelScope brief(1000);
        if (!AwaitFile(file.GetPath()))
            return ETIMEDOUT;
        return std::ifstream(NativePath(file.GetPath())) ? 0 : errno;
    };
    if (const int reason = find_reason())
        ShowErrorMessageById(owner, text::Error, text::UnableToRead, file.GetPath(), FromUtf8(std::strerror(reason)));
    else
        ShowErrorMessageById(owner, text::Error, text::CouldNotBeRead, file.GetFileName());
}
