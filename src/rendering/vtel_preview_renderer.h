// The picture by which a document is known in file dialogs and the library.
#pragma once

#include "document/objects/object_types.h"

class CVX_FilePath;
class CVX_GraphicsContext;
class CVX_VornProject;

struct CVX_VornVtelPreviewRenderer {
    // All that is visible on the first page, as large as the surface allows
    void Draw(const CVX_VornProject& project, CVX_GraphicsContext& context) const;

    uint32_t background = 0x363636;
    bool framed = true; // a white sheet lies on the background, so that dark designs are seen
    DrawFlags flags = DrawStrokes | DrawFills;
};

bool RenderProjectPreview(const CVX_VornProject& project, const CVX_FilePath& png);
