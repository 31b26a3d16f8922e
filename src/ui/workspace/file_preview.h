// What a file holds, before it is opened or imported.
#pragma once

#include "document/objects/object_types.h"

class CVX_FilePath;
class CVX_GraphicsContext;

// An SVG or MTC drawing, the picture that a document was saved with, or a picture: in the middle of the surface, and no
// larger than that. False when there is nothing to draw.
bool DrawFilePreview(const CVX_FilePath& file, CVX_GraphicsContext& surface, DrawFlags look = DrawStrokes | DrawFills);
