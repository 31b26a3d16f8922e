// The three pages on which a shared project, or designs that are published, are described. They edit in place, and
// store nothing but what the user changes. Both dialogs have templates of their own, which name the items alike.
#pragma once

#include "document/project/project_info.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/controls/image_control.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"

// The fixed underlying type lets errors be passed by value here without the list of their names.
enum class PublishError : int32_t;
void ShowItemError(CVX_Window owner, PublishError error);

// Whether a failed check tells the user. None suits checks that run in passing, as when another
// row is chosen; Shown suits those that stop a save or an upload.
enum class Messages { Shown, None };

// Title, category, keywords, description and prices; of several designs what they have in common.
class InfoPage : public CVX_Dialog {
public:
    // The ids under which a page finds its controls. Of fills the table from any enum that uses
    // these names, so dialogs with templates of their own can share the page, and a name missing
    // from the enum fails to compile.
    struct Items {
        ItemId title, cut_type, category, description;
        std::array<ItemId, 4> keywords, prices;

        template<class Item>
        static constexpr Items Of()
        {
            return {.title = Item::Title,
                    .cut_type = Item::CutType,
                    .category = Item::Category,
                    .description = Item::Description,
                    .keywords = {Item::Keyword1, Item::Keyword2, Item::Keyword3, Item::Keyword4},
                    .prices = {Item::Price1, Item::Price2, Item::Price3, Item::Price4}};
        }
    };
    explicit InfoPage(const Items& items) : items_(items) {}

    // The page keeps the pointers, not copies, and edits through them. Show must be called again,
    // if need be with an empty list, before one of the infos is destroyed.
    void Show(std::vector<CVX_VornProjectInfo*> infos); // all is gray without any
    bool CheckTitle(Messages messages);

    // Lets the owner follow the edits; the publish dialog rewrites the rows of its list here.
    std::function<void()> on_change;

protected:
    // A derived page that overrides this calls it first, and then fills cut_type_ with its own
    // choices.
    void OnInitDialog() override;
    bool OnCommand(ItemId id, Notice notice) override;
    // Left to the derived page, because a project info has no cut type of its own in the publish
    // dialog: there it belongs to the item around the info.
    virtual void OnCutTypeChosen(int index) = 0;

    CVX_ControlDropList cut_type_;

private:
    void StoreText(ItemId id);
    void StoreChoice(ItemId id);

    const Items items_;
    std::vector<CVX_VornProjectInfo*> infos_; // none while the controls are filled
    CVX_ControlEditBox title_, description_;
    std::array<CVX_ControlEditBox, 4> keywords_;
    CVX_ControlDropList category_;
    std::array<CVX_ControlDropList, 4> prices_;
};

// One picture large, and the first four small.
class PictureStrip {
public:
    // The dialog is the page that holds the picture controls, so its window has to be created
    // before this call.
    void Attach(const CVX_Dialog& dialog, ItemId large, ItemId first_thumbnail);
    void ShowThumbnails(const CVX_VornProjectInfo* info);
    void ShowLargeImage(const CVX_VornProjectPicture* picture);

    std::function<void(int index)> on_click;

private:
    struct Thumbnail : CVX_ControlImage {
        // The handler is called without a test, and an empty std::function throws, so one has to
        // be set before the first click.
        void OnLButtonDown(int, int, UINT) override { on_click(); }
        std::function<void()> on_click;
    };

    CVX_ControlImage large_;
    std::array<Thumbnail, 4> thumbnails_;
};

class ImagesPage : public CVX_Dialog {
public:
    // Same idea as in InfoPage. The two icons come as arguments of Of, since they are resources
    // and not items of the template.
    struct Items {
        ItemId list, add, remove, remove_all, up, down, on_click;
        ItemId link_label, link, video_type, width_label, width, height_label, height;
        IconId up_icon, down_icon;

        template<class Item>
        static constexpr Items Of(IconId up_icon, IconId down_icon)
        {
            return {.list = Item::List,
                    .add = Item::Add,
                    .remove = Item::Remove,
                    .remove_all = Item::RemoveAll,
                    .up = Item::Up,
                    .down = Item::Down,
                    .on_click = Item::OnClick,
                    .link_label = Item::LinkLabel,
                    .link = Item::Link,
                    .video_type = Item::VideoType,
                    .width_label = Item::WidthLabel,
                    .width = Item::Width,
                    .height_label = Item::HeightLabel,
                    .height = Item::Height,
                    .up_icon = up_icon,
                    .down_icon = down_icon};
        }
    };
    // Fixed for the life of the page by its constructor; the publish dialog takes InFront.
    enum class NewPictures { AtEnd, InFront };
    ImagesPage(const Items& items, NewPictures place, PictureStrip& strip);

    // Keeps the pointer, so Show(nullptr) has to come before the info is destroyed.
    void Show(CVX_VornProjectInfo* info);       // all is gray without one
    bool StoreImageSettings(Messages messages); // false when the link of a video is none

    // The publish dialog uses this to bring the picture count in its list up to date.
    std::function<void()> on_refill;

private:
    void OnInitDialog() override;
    bool OnCommand(ItemId id, Notice notice) override;
    void OnRowChanged(ItemId id, RowChange change, int row) override;

    CVX_VornProjectPicture* GetCurrent() const;
    void SelectEntry(int index);
    void Refill(int current);
    void ShowEntry(int index);
    void ShowVideoControls();
    void OnVideoTypeChanged();
    void OnAdd();

    const Items items_;
    const NewPictures place_;
    // Owned by the dialog around the page. It may still be unattached when the page is
    // constructed, but must outlive the page's use of it.
    PictureStrip& strip_;
    CVX_VornProjectInfo* info_ = nullptr;
    // Starts at -1, an index that no picture has.
    int current_ = -1;
    CVX_ControlListView list_;
    CVX_ControlButton up_, down_;
    CVX_ControlDropList on_click_, video_type_;
    CVX_ControlEditBox link_, width_, height_;
};

class HelpPage : public CVX_Dialog {
public:
    struct Items {
        ItemId type, preview, text, list, add, remove, remove_all;

        template<class Item>
        static constexpr Items Of()
        {
            return {.type = Item::Type,
                    .preview = Item::Preview,
                    .text = Item::Text,
                    .list = Item::List,
                    .add = Item::Add,
                    .remove = Item::Remove,
                    .remove_all = Item::RemoveAll};
        }
    };
    // The handler shows the help; false when it can't.
    HelpPage(const Items& items, std::function<bool()> on_preview) : items_(items), on_preview_(std::move(on_preview))
    {
    }

    // As with the pictures, the pointer is kept and must be replaced before the info goes.
    void Show(CVX_VornProjectInfo* info); // all is gray without one

private:
    void OnInitDialog() override;
    bool OnCommand(ItemId id, Notice notice) override;
    void OnRowChanged(ItemId id, RowChange change, int row) override;

    void RefillList(int selected);
    void ShowControls();
    void OnAdd();

    const Items items_;
    // Gets no argument, so the owner has to know itself whose help is meant; the publish dialog
    // takes the front of its selection.
    const std::function<bool()> on_preview_;
    CVX_VornProjectInfo* info_ = nullptr;
    CVX_ControlDropList type_;
    CVX_ControlEditBox text_;
    CVX_ControlListView list_;
};
