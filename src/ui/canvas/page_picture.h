// The current page on its mat, as the canvas shows it.
#pragma once

#include "document/pictures/picture_files.h"
#include "ui/canvas/drawn_page.h"
#include "ui/canvas/late_picture.h"
#include "ui/canvas/mat_view.h"
#include "ui/toolkit/late_result.h"

#include <chrono>
#include <utility>

class CVX_VornObjectImage;

std::vector<const CVX_VornObjectImage*> ListImagesInView(const MatView& view, const CVX_VornPage& page);

struct PageScene {
    const MatView& view;
    const CVX_VornPage* page = nullptr;
    const CVX_VornObject* in_hand = nullptr; // of the page, but not drawn with it
    ObjectLinks others = {};                 // that lie on no page
    bool is_preview = false;                 // of something else than the page
    KeptPicture::Drawing draw_mat, draw;     // the latter with the mat
};

// Knows what is wanted (the page, the view, and where something has changed) and what is there, and draws the rest:
// here what is done in a moment, else apart (late_picture.h).
class PagePicture {
public:
    PagePicture(const CVX_Window& canvas, std::function<void(const CVX_Rect&)> on_drawn);

    void Update(const PageScene& scene);
    // Before objects move: what isn't there yet is drawn as they are now. False when that can't be.
    bool Settle(const PageScene& scene);
    bool IsUpToDate() const { return late_.picture.IsUpToDate(); }

    // What has changed
    void Redraw() { late_.picture.InvalidateAll(); }
    void RedrawObjects(const Bounds& internal);      // there alone
    void FindChanges() { may_have_changed_ = true; } // of objects, anywhere
    void Scroll(const MatView& view);

    KeptPicture mat;
    const KeptPicture& GetPicture() const { return late_.picture; }

private:
    struct ReadImage {
        PictureCopy files;
        double scale;
        std::shared_ptr<PictureSurfaces> surfaces = {};
    };

    bool TakesLonger(std::chrono::milliseconds time, const PageScene& scene, const std::vector<CVX_Rect>& areas) const;
    bool IsReadingImages(const PageScene& scene);
    void KeepSeen();
    void DrawSeen(CVX_GraphicsContext& context) const;

    // What is there
    LatePicture late_;
    MatView view_;
    std::pair<uint32_t, int32_t> page_; // the numbers of its project and itself
    DrawnPage objects_;
    bool may_have_changed_ = false; // since

    // What stands in for a page that takes long at another zoom: as it was seen last, scaled
    CVX_GraphicsContext seen_;
    MatView seen_view_;
    uint64_t last_zoom_ = 0;

    LateResult<std::vector<ReadImage>> reader_; // of photographs for a closer look
    std::vector<ReadImage> read_;               // and not handed over yet
};
