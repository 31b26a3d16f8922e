// Shows every control in every state, to judge the look by. With a display it opens a window to try them in; with
// --picture it writes PNG files instead, plain and for screens twice as fine, and needs none.
//
//   gallery
//   gallery --picture <folder>
#include "gallery.h"

#include "platform/system/text.h"
#include "platform/windows/dialog.h"

#include <cstdio>
#include <string_view>

int main(int count, char** arguments)
{
    if (count == 3 && std::string_view(arguments[1]) == "--picture")
        return SaveGallery(FromUtf8(arguments[2])) ? 0 : 1;
    if (count != 1) {
        std::fprintf(stderr, "gallery [--picture <folder>]\n");
        return 2;
    }
    if (!OpenPlatform(false)) {
        std::fprintf(stderr, "There is no display. Try --picture <folder>.\n");
        return 1;
    }
    OpenGallery(Language::English);
    OpenGallery(Language::German);
    MSG message;
    while (GetMessageW(message)) {
        if (IsDialogMessageW(GetActiveWindow(), message))
            continue;
        TranslateMessage(message);
        DispatchMessageW(message);
    }
    ClosePlatform();
}
