// Keeps the pages of open projects on the disk, for the start after a crash.
#pragma once

#include "foundation/file_path.h"
#include "platform/system/apart.h"

#include <set>

class CVX_VornPage;
class CVX_VornProject;

// In it lies a folder for each running copy of the program, named by its number, with one for each of its projects.
CVX_FilePath GetUndoRoot();

// The undo history of a project has one, in the same folder.
class CVX_VornAutoSave {
public:
    enum class Scope { AllPages, CurrentPage };
    using enum Scope;

    void Init(const CVX_FilePath& project_folder);
    void NoteEdit(int32_t page_id); // the next Save writes it, current or not; it may have gone, or come back

    // Each file takes the place of its older self when it is complete. False when one of them could not be written;
    // the next call tries again.
    bool Save(const CVX_VornProject& project, Scope scope);

    // The same without waiting for the disk, with the project as it is now.
    void StartSave(const CVX_VornProject& project, Scope scope);
    bool IsWriting();
    bool IsDue() const { return is_due_; }     // there were edits since the last start, or that one failed
    bool HasFailed() const { return failed_; } // the disk has refused the last one

    void Clear(); // deletes the files

    // The indexes that copies of the program left behind which no longer run. Removes folders without any.
    static bool FindFiles(CVX_FilePathList& indexes);

private:
    void NotePages(const CVX_VornProject& project, Scope scope);
    bool WriteFiles(const CVX_VornProject& project);
    void ForgetSaved();

    CVX_FilePath index_;
    std::set<int32_t> saved_pages_; // ids; the others are written next time
    std::string saved_index_;
    Apart writing_; // its pages count as saved, until it fails
    bool is_due_ = false, failed_ = false;
};

std::wstring ReadProjectName(const CVX_FilePath& index); // as the user knew it

// Saves what lies beside the index as a document, and removes it after success.
bool SaveBackupCopy(const CVX_FilePath& index, const CVX_FilePath& target);
