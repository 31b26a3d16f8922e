// What one read or write of a document, or of parts of it, is about and what it leaves for its caller.
#pragma once

#include "document/pictures/image_object.h"
#include "document/text/font.h"
#include "foundation/flags.h"

class CVX_VornProject;

// For the element writers
enum class VtelWriteFlag {
    WriteSnapshot = 2, // pictures are named by their side files, not embedded
    WriteRelativeImages = 0x40,
    WriteNoPaths = 0x80,
};
using enum VtelWriteFlag;

// For the element readers. Without any, the document replaces the project.
enum class VtelReadFlag {
    ReadKeepsProject = 1, // pages replace the project's pages with the same ids
    ReadInserts = 4,      // into the project, of which nothing else changes
    ReadAppendsPages = 8,
    ReadKeepsEmptyTexts = 0x10,
    ReadReplacesEmptyPage = 0x20, // with ReadInserts: when the project has no other page
};
using enum VtelReadFlag;

class CVX_VornVtelContext : public CVX_ObjectObserver {
public:
    CVX_VornProject* project = nullptr;
    CVX_FilePath document_path;
    Flags<VtelWriteFlag> save_flags;
    Flags<VtelReadFlag> load_flags;
    // The document comes from elsewhere: side files that it names aren't its own, if they are there at all.
    bool foreign_files = false;

    bool ReplacesProject() const // and don't add to it
    {
        return !load_flags.Has(ReadInserts | ReadKeepsProject);
    }

    // What was read
    int32_t version_major = 0, version_minor = 0;
    int32_t highest_page_id = 0, highest_object_id = 0;
    int32_t error_code = 0; // 1 when an element was refused

    bool picture_lost = false; // while writing: nothing is left of a picture or a help file but its name

    // Those that were read, by the text that holds their bytes, which lives as long as the reader, and whether it has
    // an import copy
    std::map<std::pair<std::string_view, bool>, PictureCopy> stored_pictures;

    // What the user is to be asked for. Fonts stand under the names that letters give, whether there is one or not.
    CVX_FontSubstitutes missing_fonts;
    std::map<std::wstring, MissingImage> missing_images;
    std::vector<int32_t> missing_designs;          // of the store, by their ids
    bool AddGlyphFontName(std::wstring_view font); // false when it was there, and for no name
    void AddMissingImage(std::wstring_view file_name, CVX_VornObjectImage& image);

    // What was selected on a page. The ids are looked for once the page is complete.
    void AddPendingSelection(int32_t id) { pending_selection_.push_back(id); }
    void RestoreSelection(CVX_VornSelection& selection); // of its page

    // Children that documents store elsewhere than in their groups: the group by the child's id
    std::map<int32_t, CVX_VornObject*> pending_children;
    CVX_VornObject* TakeWaitingGroup(const CVX_VornObject& child); // none when it lies in the child, or too deep
    bool AttachPendingChild(ObjectPtr& object); // or the first child of a folder. Takes it when a group waits for it.

    void OnObjectDeleted(const CVX_VornObject& object) override;

private:
    std::vector<int32_t> pending_selection_;
};
