/*
 * Chooses the file name without its extension for a file or bundle whose title merely repeats its
 * name, and the title for everything else.
 */
#include "ui/library/captions.h"

#include "library/entry.h"

std::wstring GetCaption(const CVX_VornFileEntry& entry)
{
    const bool is_file = !entry.IsFolder() || entry.IsBundle();
    return is_file && entry.title == entry.name ? entry.file.GetFileName(path_no_extension) : entry.title;
}
