// What the GTK back end shares with other programs: clipboard, file dialogs, the programs that open a file.
#pragma once

#include "platform/windows/private/backend.h"

class GtkDesktop : public Backend {
public:
    GtkDesktop();
    ~GtkDesktop() override;

    void OfferClipboard(std::vector<ClipboardItem> items) override;
    std::vector<std::string> GetClipboardTypes() override;
    std::optional<std::string> ReadClipboard(const std::string& type) override;

    std::vector<std::wstring> ChooseFiles(FileRequest& request) override;
    bool OpenAddress(const std::string& address, bool in_file_manager) override;
};

std::vector<std::wstring> GetFilePaths(const struct _GtkSelectionData* selection); // of copied or dropped files
void StyleDesktopDialogs();               // as the program's own, whatever the desktop's theme is
const char* Translated(const char* text); // GTK's own word for it, in the language of the rest of its dialogs
int AskUser(GtkWidget* dialog); // shows it until the user has answered, in a loop that keeps the program alive
