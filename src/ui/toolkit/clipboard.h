// The desktop's clipboard: texts in and out, pictures, drawings and files in, and a mark that says "the objects that
// were copied here".
#pragma once

#include "foundation/file_path.h"
#include "ui/toolkit/window.h"

#include <optional>
#include <string>

enum class ClipboardContent { None, Text, Bitmap, Drawing, Files, Objects };

class CVX_Clipboard {
public:
    bool RegisterFormat(std::wstring_view name); // of the mark
    bool StartListening(CVX_Window window);      // its OnClipboardChanged is called
    bool StopListening(CVX_Window window);

    ClipboardContent QueryContent() const; // what its owner offers first; rather a drawing or files than what they show
    std::optional<std::wstring> GetText() const;
    std::optional<CVX_FilePath> GetBitmapFile() const;  // a new BMP file in the work folder
    std::optional<CVX_FilePath> GetDrawingFile() const; // a new SVG file there; also of a text that is its source
    std::vector<CVX_FilePath> GetFiles() const;

    bool Clear();
    bool SetText(std::wstring_view text);
    bool SetPrivateValue(int32_t value); // the mark; false without its format

private:
    UINT format_ = 0;
    UINT own_format_ = 0; // offered beside the mark, and named after this running copy
    UINT drawing_format_ = 0, files_format_ = 0;
};
