// Entries of plain files (projects, SVG drawings, pictures that serve as patterns) and of fonts.
#pragma once

#include "document/objects/object.h"
#include "document/text/font.h"
#include "library/entry.h"

#include <mutex>

class CVX_VornFileEntryVtel : public CVX_VornFileEntry {
public:
    CVX_VornFileEntryVtel() : CVX_VornFileEntry(EntryKind::Project) {}

    bool SetFile(const CVX_FilePath& path) override; // reads no further than the project's notes
    uint32_t GetFileId() const override { return project_id_; }
    bool DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area) override;
    EntryPtr CopyForWorker() const override;
    bool HasInstructions() const override { return has_help_; }
    bool ExportInstructions(const CVX_FilePath& folder) const override;

private:
    bool has_help_ = false;
    uint32_t project_id_ = 0;
};

class CVX_VornFileEntrySvg : public CVX_VornFileEntry {
public:
    CVX_VornFileEntrySvg() : CVX_VornFileEntry(EntryKind::Svg) {}

    bool SetFile(const CVX_FilePath& path) override; // reads nothing of it
    bool LoadContent() override;
    bool IsContentLoaded() const override { return design_ != nullptr; }
    void UnloadContent() override { design_.reset(); }
    bool DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area) override;
    EntryPtr CopyForWorker() const override;

    // Title, artist, category, description and keywords, in the file's element "vorn_meta". False when the file is no
    // plain XML, or can't be written; it then stays as it was.
    bool LoadMetadata();
    void LoadOwnMetadata(); // quick where there is none: looks only at the file's end, where SaveMetadata puts it
    bool SaveMetadata(const CVX_FilePath& target);

protected:
    CVX_VornObject* GetLoadedContent() const override { return design_.get(); }

private:
    ObjectPtr design_;
};

class CVX_VornFileEntryPattern : public CVX_VornFileEntry {
public:
    CVX_VornFileEntryPattern() : CVX_VornFileEntry(EntryKind::PatternImage) {}

    bool SetFile(const CVX_FilePath& path) override; // false when it doesn't begin like a picture
    bool GetImage(CVX_Image& image) const override;
    bool DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area) override;
    bool DrawPreview(CVX_GraphicsContext& context, const CVX_Rect& area) override;
    EntryPtr CopyForWorker() const override;

private:
    struct Thumbnail { // in a file, so that a large picture is decoded once in a run
        std::mutex mutex;
        CVX_FilePath file;
    };
    bool CreateThumbnailFile();

    std::shared_ptr<Thumbnail> thumbnail_ = std::make_shared<Thumbnail>(); // which its copies use too
};

class CVX_VornFileEntryFolderFont : public CVX_VornFileEntryFolder {
public:
    explicit CVX_VornFileEntryFolderFont(const CVX_VornFont& shown_font);

    uint32_t GetFileId() const override { return font.GetDesignId(); }
    bool IsLibraryFont() const { return font.source == FontSource::Package; }

    const CVX_VornFont font;
};
