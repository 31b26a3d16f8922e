// Designs, patterns and fonts on their way into packages: for the store, or for the user's own library.
//
// publish_data.cpp      items and their checks
// publish_previews.cpp  the pictures that are made of them
// publish_packages.cpp  packages, bundles and the archive for an upload
// publish_file.cpp      the publish project, "vornproj"
#pragma once

#include "document/project/project_info.h"
#include "document/text/font.h"
#include "formats/native/digi_file.h"
#include "formats/native/scratch_folder.h"
#include "foundation/flags.h"
#include "foundation/publish_progress.h"

#include <algorithm>
#include <span>

class CVX_VornPublishData;
class CVX_XmlElement;
class CVX_XmlWriter;

enum class PublishError : int32_t { None = 0, NoTitle, TitleTooLong, NoCategory, BadPrice, SameTitle };
enum class PublishSource : int32_t { None = 0, Objects, Drawing, Image, Font };
enum class PublishOutput : int32_t { Individual = 0, Collection = 1 };

enum class ExportFlag : uint32_t {
    Test = 1,          // names begin with "test_"
    Bundle = 2,        // all packages in one file
    Archive = 4,       // and that in an archive
    NoPreviews = 0x10, // in the packages of a bundle
};
using ExportFlags = Flags<ExportFlag>;

inline constexpr size_t longest_publish_title = 30;
PublishError CheckTitle(std::wstring_view title);

std::wstring GetVideoEmbedAddress();
bool IsValidVideoLink(std::wstring_view address, VideoType type);

// A further design that comes with an item
struct CVX_VornPublishDataItem {

    std::wstring title;
    CVX_FilePath source_file;
    ObjectPtr object;
    bool from_file = false;
};

struct CVX_VornPublishExtraCategory {

    std::wstring name;
    std::vector<CVX_VornPublishDataItem> items;
};

class CVX_VornPublishItem {
public:
    explicit CVX_VornPublishItem(CVX_VornPublishData& owner);
    ~CVX_VornPublishItem();
    CVX_VornPublishItem(const CVX_VornPublishItem&) = delete;
    CVX_VornPublishItem& operator=(const CVX_VornPublishItem&) = delete;

    // Its contents. False leaves it as it was; its first contents give it a title.
    bool LoadFromFile(const CVX_FilePath& file);
    bool SetFromGroup(ObjectPtr group);
    void SetCutType(PackageKind type); // pictures stay patterns and fonts fonts, which nothing else becomes

    // What presents it
    bool RenderPreview(const CVX_FilePath& png) const;
    bool SetRequiredPreview(); // anew, from the contents
    CVX_FilePath GetPreviewFile() const;
    bool WriteHelpFiles(const CVX_FilePath& folder) const; // a text as "index.html"; false without help

    // Its package. A help text becomes a page in the folder, which has to stay until the package is saved.
    PublishError Validate();
    std::optional<CVX_VornDigiFile> BuildPackage(const CVX_FilePath& help_folder) const;
    std::wstring GetPackageFileName(ExportFlags flags) const;

    CVX_VornProjectInfo info; // title, artist (its author), texts, prices in cents, pictures and help
    PackageKind cut_type = PackageKind::Cut;
    std::wstring sku;
    bool individual_purchase = true;
    bool is_collection = false; // stands for all the others
    bool include = true;        // in the next export

    PublishSource source_type = PublishSource::None;
    CVX_FilePath source_file;
    ObjectPtr object;
    std::optional<CVX_VornFont> font;
    std::vector<CVX_VornPublishExtraCategory> extra_categories;
    int32_t preview_number;

private:
    bool LoadFont(const CVX_FilePath& file);
    void TakeContents(PublishSource type, const CVX_FilePath& file, ObjectPtr design, std::wstring_view title);

    CVX_VornPublishData& owner_;
};

// Items that are edited or uploaded together
class CVX_VornPublishItemSelection : public std::vector<CVX_VornPublishItem*> {
public:
    using vector::vector;

    template<class Property>
    bool ValuesDiffer(Property of) const
    {
        return std::ranges::any_of(*this, [&](const CVX_VornPublishItem* item) { return of(*item) != of(*front()); });
    }
    CVX_VornPublishItem* GetSingleItem() const; // the only one besides the collection's
};

class CVX_VornPublishData {
public:
    using Item = CVX_VornPublishItem;
    using Selection = CVX_VornPublishItemSelection;

    // The items. A collection's own is the first.
    const std::vector<std::unique_ptr<Item>>& GetItems() const { return items_; }
    Selection SelectAll() const;
    Item* GetCollectionItem() const;
    PublishOutput GetOutputType() const;
    void SetOutputType(PublishOutput type);
    Item* AddItemFromGroup(ObjectPtr group); // null when nothing was added
    Item* AddItemFromFile(const CVX_FilePath& file) { return AddItemsFromFiles({&file, 1}).front(); }
    std::vector<Item*> AddItemsFromFiles(std::span<const CVX_FilePath> files); // on all processors, in this order
    void RemoveItems(const Selection& items);                                  // but the collection's
    void RemoveAll() { items_.clear(); }
    void SetArtist(std::wstring_view artist); // of the items that there are
    void SetItemsCategory(std::wstring_view category);
    bool Validate(); // see last_error

    // The included items of the list, or of all. No file of one export replaces another of the same export. After a
    // failure last_error is None unless an item is to blame.
    bool Export(const CVX_FilePath& folder, ExportFlags flags, const Selection* list,
                CVX_VornPublishProgress& progress);

    // The publish project. A failure leaves data and file as they were.
    enum class LoadResult { Loaded, NoFile, NotXml, NoProject };
    LoadResult LoadProjectFile(const CVX_FilePath& file);
    bool SaveProjectFile(const CVX_FilePath& file) const;

    bool bundle = false; // a collection becomes one file
    PublishError last_error = PublishError::None;
    CVX_FilePathList made_files; // by the last export: packages, their bundle, or its archive

private:
    friend class CVX_VornPublishItem;

    Item* Keep(std::unique_ptr<Item> item);
    static bool ExportPackage(Item& item, const CVX_FilePath& file, bool with_previews, PublishError& error);
    bool ExportEach(const CVX_FilePath& folder, ExportFlags flags, CVX_VornPublishProgress& progress);
    bool ExportBundle(const CVX_FilePath& folder, ExportFlags flags, CVX_VornDigiBundle::Mode mode, Selection items,
                      CVX_VornPublishProgress& progress);
    void Read(const CVX_XmlElement& element, bool has_outlines);

    ScratchFolder pictures_; // that are made or unpacked for the items
    int32_t next_preview_number_ = 1;
    std::vector<std::unique_ptr<Item>> items_;
};
