// Entries of content packages: designs, mat templates, patterns, and bundles of them.
#pragma once

#include "formats/native/digi_file.h"
#include "library/entry.h"

bool IsPackageFile(const CVX_FilePath& file); // by its extension

class PackageEntry : public CVX_VornFileEntry {
public:
    static std::unique_ptr<PackageEntry> Create(EntryKind kind); // Design, Pattern or Mat

    bool SetFile(const CVX_FilePath& path) override { return LoadPackage(path); }
    bool LoadPackage(const CVX_FilePath& path);
    // False for a package without header, or without content of this kind; the entry then keeps the one it had.
    bool SetPackage(std::unique_ptr<CVX_VornDigiFile> package, const CVX_FilePath& path);
    // An entry that the index remembered reads its file only now. Null when that fails.
    const CVX_VornDigiFile* GetPackage() const;
    uint32_t GetFileId() const override { return design_id; }
    EntryPtr CopyForWorker() const override;

    uint32_t design_id = 0;
    bool is_second_generation = false;
    int part = -1; // its number in a bundle

protected:
    using CVX_VornFileEntry::CVX_VornFileEntry;
    virtual bool Accepts(const CVX_VornDigiFile& package) const = 0;

private:
    mutable std::unique_ptr<CVX_VornDigiFile> package_;
};

// What designs and mat templates have in common
class DrawingPackageEntry : public PackageEntry {
public:
    bool LoadContent() override;
    bool IsContentLoaded() const override { return design_ != nullptr; }
    void UnloadContent() override { design_.reset(); }
    bool DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area) override;
    bool DrawPreview(CVX_GraphicsContext& context, const CVX_Rect& area) override;

protected:
    using PackageEntry::PackageEntry;
    CVX_VornObject* GetLoadedContent() const override { return design_.get(); }

private:
    ObjectPtr design_;
};

class CVX_VornFileEntryVorn : public DrawingPackageEntry {
public:
    CVX_VornFileEntryVorn() : DrawingPackageEntry(EntryKind::Design) {}

    bool HasExtraContents() const override { return GetPackage() && !GetPackage()->extra_contents.empty(); }
    std::vector<const CVX_VornDigiFile_TagContents*> GetExtraItems() const; // of all lists
    bool HasInstructions() const override { return GetPackage() && GetPackage()->instructions; }
    bool ExportInstructions(const CVX_FilePath& folder) const override;

protected:
    bool Accepts(const CVX_VornDigiFile& package) const override { return package.contents.has_value(); }
};

class CVX_VornFileEntryVornCanvas : public DrawingPackageEntry {
public:
    CVX_VornFileEntryVornCanvas() : DrawingPackageEntry(EntryKind::Mat) {}

    // The items of all lists; without any, the mat itself
    std::vector<const CVX_VornDigiFile_TagContents*> BuildVariants() const;
    int FindVariant(std::wstring_view variant_name) const; // its index; that of the first when there is none
    ObjectPtr CreateItemContent(int variant) const;

protected:
    bool Accepts(const CVX_VornDigiFile& package) const override;
};

class CVX_VornFileEntryVornPattern : public PackageEntry {
public:
    CVX_VornFileEntryVornPattern() : PackageEntry(EntryKind::Pattern) {}

    bool GetImage(CVX_Image& image) const override { return GetPackage() && GetPackage()->pattern->LoadPicture(image); }
    bool DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area) override;

protected:
    bool Accepts(const CVX_VornDigiFile& package) const override { return package.pattern.has_value(); }
};

// A file of several designs or mats, shown as a folder. A package without content gives it its title.
class CVX_VornFileEntryFolderVornBundle : public CVX_VornFileEntryFolder {
public:
    explicit CVX_VornFileEntryFolderVornBundle(FolderKind bundle_kind) : CVX_VornFileEntryFolder(bundle_kind) {}

    bool SetFile(const CVX_FilePath& path) override { return LoadBundle(path); }
    bool LoadBundle(const CVX_FilePath& path);
};
