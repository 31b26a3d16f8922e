// Exports objects that lie in no document.
#pragma once

#include "document/project/project.h"

// Made and deleted on the user-interface thread; in between a worker may have it.
class ScratchProject {
public:
    ScratchProject();
    ~ScratchProject();

    // On a page that is just as large, at 72 dpi, in the format of the file's extension
    bool Export(ObjectPtr object, const CVX_FilePath& file);

private:
    CVX_VornProject project_;
};
