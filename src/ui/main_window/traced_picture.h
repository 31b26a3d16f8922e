// A picture to be printed, and the line around it to be cut.
#pragma once

#include "document/objects/object.h"

class CVX_VornProject;

// A group of both, when the picture has transparent parts; else the picture alone. None when the file is no picture.
// On any thread.
ObjectPtr MakePictureWithOutline(const CVX_FilePath& file, const CVX_VornProject& project);
