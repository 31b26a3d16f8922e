// What is to be drawn anew, the pictures of top-level windows, and their way to the screen.
#include "platform/drawing/private/drawing_core.h"
#include "platform/drawing/theme.h"
#include "platform/system/clock.h"
#include "platform/windows/private/window_core.h"

#include <algorithm>

namespace {

// A long row of paint messages shows what is done so far this often.
constexpr uint64_t show_interval = 30;
uint64_t shown_at = 0;
// A count rather than a flag, because PaintNow can run inside another one when a procedure calls
// UpdateWindow while it paints.
int painting = 0; // inside WM_PAINT: shown when the loop comes to rest

// Areas that lie apart give a right edge left of the left one, as {0, 0, 10, 10} and {20, 0, 30,
// 10} give {20, 0, 10, 10}, so callers test IsEmpty before they use the result.
RECT Intersect(const RECT& a, const RECT& b)
{
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

// The smallest rectangle around both. An empty one is left out, as {0, 0, 0, 0} would otherwise
// stretch the result to the zero point.
RECT Unite(const RECT& a, const RECT& b)
{
    if (a.IsEmpty())
        return b;
    if (b.IsEmpty())
        return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

RECT Shift(const RECT& area, POINT by)
{
    return {area.left + by.x, area.top + by.y, area.right + by.x, area.bottom + by.y};
}

bool HidesWhatLiesBelow(const Window& window)
{
    return window.style & WS_VISIBLE && !(window.extended_style & WS_EX_TRANSPARENT);
}

// ---- Pictures ----

cairo_surface_t* GetPicture(Window& window)
{
    // Only a top-level window has a picture, so `window` must be one. The result belongs to its
    // TopLevel, and callers don't destroy it.
    TopLevel& top = *window.top;
    // Cut off at 1 so that a window without width or height still has a surface to draw on.
    const SIZE size{std::max(1, window.place.Width()), std::max(1, window.place.Height())};
    // The picture is kept while the size stays the same; DropPicture forces a new one with the
    // scale asked for afresh.
    if (top.picture && top.picture_size == size)
        return top.picture;
    top.scale = Core().backend->GetScale(window.handle);
    drawing::screen_scale = top.scale;
    cairo_surface_t* picture = CreateFineSurface(size.cx, size.cy, false, top.scale);
    // Until the window has drawn itself: what it showed before, on the ground of all windows.
    cairo_t* cairo = cairo_create(picture);
    SetSource(cairo, theme::Ground);
    cairo_paint(cairo);
    // A window that grows from 100 to 120 wide keeps its old 100 columns and has plain ground in
    // the other 20 until it paints.
    if (top.picture) {
        cairo_set_source_surface(cairo, top.picture, 0, 0);
        cairo_paint(cairo);
    }
    cairo_destroy(cairo);
    // The old picture goes only now, since it was the source of the copy above.
    DropPicture(top);
    top.picture = picture;
    top.picture_size = size;
    return picture;
}

// The part of `area` (in the picture) that the window may draw on: inside all that hold it, spared what lies above.
cairo_region_t* GetVisibleRegion(const Window& window, RECT area)
{
    // Rectangles in the picture's coordinates that are cut out at the end. The window's own
    // visible children come first, then siblings above it at each level.
    std::vector<RECT> above;
    const POINT client = GetClientOrigin(window), corner = GetWindowOrigin(window);
    for (const Window* child : window.children) {
        if (HidesWhatLiesBelow(*child))
            above.push_back(Shift(child->place, child->extended_style & WS_EX_FRAMEPART ? corner : client));
    }
    // Climbs to the top-level window, cutting the area to each parent's room. The top-level
    // window's own WS_VISIBLE and redraw aren't looked at here; ShowNow and FindDirty check the
    // former.
    for (const Window* inner = &window; inner->parent; inner = inner->parent) {
        const Window& parent = *inner->parent;
        const bool in_frame = inner->extended_style & WS_EX_FRAMEPART;
        const POINT origin = in_frame ? GetWindowOrigin(parent) : GetClientOrigin(parent);
        const RECT room = in_frame ? RECT{0, 0, parent.place.Width(), parent.place.Height()} : GetClient(parent);
        area = Intersect(area, Shift(room, origin));
        // One hidden window on the way up, or one with redraw off, is enough to leave nothing to
        // draw on.
        if (!(inner->style & WS_VISIBLE) || !inner->redraw)
            area = {};
        if (in_frame) // what lies in the client area doesn't reach it
            continue;
        // Children are kept from the lowest to the topmost, so only those behind this one in the
        // list can cover it.
        const auto here = std::find(parent.children.begin(), parent.children.end(), inner);
        for (auto sibling = here + 1; sibling < parent.children.end(); ++sibling) {
            if (HidesWhatLiesBelow(**sibling) && !((*sibling)->extended_style & WS_EX_FRAMEPART))
                above.push_back(Shift((*sibling)->place, origin));
        }
    }
    // An empty region rather than null, so that callers can use and destroy the result in the same
    // way each time.
    if (area.IsEmpty())
        return cairo_region_create();
    const cairo_rectangle_int_t whole{area.left, area.top, area.Width(), area.Height()};
    cairo_region_t* region = cairo_region_create_rectangle(&whole);
    for (const RECT& other : above) {
        const RECT hidden = Intersect(area, other);
        const cairo_rectangle_int_t rectangle{hidden.left, hidden.top, hidden.Width(), hidden.Height()};
        // Without this test a window that lies elsewhere would hand cairo a rectangle of negative
        // size.
        if (!hidden.IsEmpty())
            cairo_region_subtract_rectangle(region, &rectangle);
    }
    return region;
}

// The region is in the picture's coordinates, so this has to run before the context is moved to
// another zero point.
void Clip(cairo_t* cairo, const cairo_region_t* region)
{
    for (int i = 0; i < cairo_region_num_rectangles(region); ++i) {
        cairo_rectangle_int_t part;
        cairo_region_get_rectangle(region, i, &part);
        cairo_rectangle(cairo, part.x, part.y, part.width, part.height);
    }
    ClipWholePixels(cairo);
}

// A cairo context on a part of the window's picture, its zero point at `origin`.
cairo_t* OpenOnPicture(HWND handle, const RECT& area, POINT origin)
{
    Window* window = FindWindowOf(handle);
    Window* top = window ? &TopOf(*window) : nullptr;
    if (!top || !top->top) { // put aside: drawing leads nowhere
        // The context holds its own reference to the surface, which therefore outlives `nowhere`.
        const Surface nowhere(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 1, 1));
        return cairo_create(nowhere.get());
    }
    // The window is looked up and its picture fetched at the moment of opening, so the context
    // draws on the picture of the present size.
    cairo_t* cairo = cairo_create(GetPicture(*top));
    cairo_region_t* region = GetVisibleRegion(*window, Shift(area, origin));
    Clip(cairo, region);
    cairo_rectangle_int_t extents;
    cairo_region_get_extents(region, &extents);
    // Damage is noted on opening, for the whole visible part and whatever is drawn later. A region
    // at 10, 20 of 30 by 40 adds {10, 20, 40, 60}; an empty one adds nothing.
    top->top->damage =
        Unite(top->top->damage, {extents.x, extents.y, extents.x + extents.width, extents.y + extents.height});
    cairo_region_destroy(region);
    // Last, since the clip was given in the picture's coordinates and the caller draws in its own.
    cairo_translate(cairo, origin.x, origin.y);
    return cairo;
}

HDC MakeWindowContext(HWND handle, const RECT& area, POINT origin)
{
    // The function keeps the handle and not the window, so a window that is gone by the time of
    // opening leads to the 1 by 1 surface.
    const HDC dc = CreateDeviceContext([=] { return OpenOnPicture(handle, area, origin); });
    dc->window = handle;
    return dc;
}

// Hands the damaged part to the desktop and forgets it, also when the window is hidden or not yet
// created. ShowWindow invalidates a window that becomes visible, so it is drawn again then.
void ShowNow(Window& window)
{
    TopLevel& top = *window.top;
    const RECT damage = Intersect(top.damage, {0, 0, window.place.Width(), window.place.Height()});
    top.damage = {};
    if (!damage.IsEmpty() && top.created && window.style & WS_VISIBLE)
        Core().backend->Present(window.handle, GetPicture(window), damage);
}

// During WM_PAINT the damage just gathers, and a later ShowDamage or UpdateWindow brings it to the
// screen in one go.
void Show(Window& window)
{
    if (!painting)
        ShowNow(window);
}

// ---- What is to be drawn ----

bool HasUpdate(const Window& window)
{
    return window.draw_frame || !window.update.IsEmpty();
}

// Finds a window before its children and lower children before higher ones, so the ground is drawn
// before what lies on it. Hidden windows and those with redraw off are passed over with all that
// they hold, but keep their update.
Window* FindDirty(Window& window)
{
    if (!(window.style & WS_VISIBLE) || !window.redraw)
        return nullptr;
    if (HasUpdate(window))
        return &window;
    for (Window* child : window.children) {
        if (Window* dirty = FindDirty(*child))
            return dirty;
    }
    return nullptr;
}

// `part` is in client coordinates. The update is one rectangle, so two far corners make everything
// between them dirty too.
void Invalidate(Window& window, const RECT& part, bool erase)
{
    const RECT added = Intersect(part, GetClient(window));
    if (added.IsEmpty())
        return;
    window.update = Unite(window.update, added);
    // Once asked for, erasing stays asked for until BeginPaint or ValidateRect clears it.
    window.erase |= erase;
    window.invalidated = true;
    const POINT client = GetClientOrigin(window);
    for (Window* child : window.children) {
        const POINT corner = GetWindowOrigin(*child);
        // What lies between two areas is erased too, also under windows that let the ground show.
        const RECT area = child->extended_style & WS_EX_TRANSPARENT ? window.update : added;
        // From the parent's client area to the child's corner. With the client origin at 10, 30
        // and the child at 15, 40, {0, 0, 50, 50} becomes {-5, -10, 45, 40}.
        const RECT in_child = Shift(area, {client.x - corner.x, client.y - corner.y});
        const bool touched = !Intersect(in_child, {0, 0, child->place.Width(), child->place.Height()}).IsEmpty();
        if (!touched || !(child->style & WS_VISIBLE))
            continue;
        // A transparent child shows the ground that is about to be drawn anew, so it has to
        // follow. Other children follow only if the parent lacks WS_CLIPCHILDREN.
        if (child->extended_style & WS_EX_TRANSPARENT || !(window.style & WS_CLIPCHILDREN)) {
            child->draw_frame = true;
            const RECT insets = GetInsets(*child);
            // The insets lead on from the child's corner to its client area; the call then cuts
            // off what lies outside it.
            Invalidate(*child, Shift(in_child, {-insets.left, -insets.top}), erase);
        }
    }
}

// The window must exist. One without insets has no frame and gets no message.
void DrawFrame(HWND handle)
{
    const Window* window = FindWindowOf(handle);
    const RECT insets = GetInsets(*window);
    if (insets != RECT{})
        SendMessageW(handle, WM_NCPAINT);
}

// A procedure that draws without BeginPaint has drawn all the same.
void PaintNow(Window& window)
{
    // Lowers the count on each way out, also on the early return below.
    struct Nested {
        Nested() { ++painting; }
        ~Nested() { --painting; }
    } nested;
    const HWND handle = window.handle;
    // Cleared before any message goes out, so that finding it set afterwards means the window was
    // invalidated while it drew.
    window.invalidated = false;
    if (window.draw_frame) {
        window.draw_frame = false;
        DrawFrame(handle);
    }
    // WM_NCPAINT runs the window's procedure, which may destroy the window, so it is looked up by
    // handle again.
    const Window* still = FindWindowOf(handle);
    if (!still || still->update.IsEmpty())
        return;
    SendMessageW(handle, WM_PAINT);
    still = FindWindowOf(handle);
    // Without this, a procedure that skips BeginPaint would be found dirty again at once, without
    // end. If it invalidated itself meanwhile, the new update has to stay.
    if (still && !still->invalidated)
        ValidateRect(handle);
}

} // namespace

void DropPicture(TopLevel& top)
{
    // Calling this twice does no harm, since the pointer is cleared. The size may stay behind, as
    // GetPicture looks at the pointer first.
    if (top.picture)
        cairo_surface_destroy(top.picture);
    top.picture = nullptr;
}

void ShowDamage()
{
    const std::vector<Window*> tops = Core().tops;
    for (Window* top : tops)
        ShowNow(*top);
    // Followers come after the windows have been presented.
    for (const auto& [owner, follow] : Core().followers)
        follow();
    // Taken at the end, so the time that showing takes doesn't count towards show_interval.
    shown_at = GetTickCount64();
}

void InvalidateOnParent(const Window& window)
{
    if (window.parent)
        InvalidateRect(window.parent->handle, &window.place);
}

void InvalidateRect(HWND handle, const RECT* area, bool erase)
{
    OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        if (!window)
            return;
        // Holds the time of the first request since FetchPaint last found nothing to do; later
        // requests don't push it on.
        if (!Core().paint_waits)
            Core().paint_waits_since = GetTickCount64();
        Core().paint_waits = true;
        // No area means the whole window with its frame, whereas a given area is in client
        // coordinates and leaves the frame alone.
        const RECT part = area ? *area : GetClient(*window);
        if (!area)
            window->draw_frame = true;
        if (window->extended_style & WS_EX_TRANSPARENT && window->parent && erase) {
            // The ground is the parent's, and drawing it invalidates the window too.
            const RECT insets = GetInsets(*window);
            // From the window's client area to the parent's: with the window at 20 and an inset of
            // 1, a left edge of 5 becomes 26.
            RECT ground = Shift(part, {window->place.left + insets.left, window->place.top + insets.top});
            if (!area)
                ground = window->place;
            InvalidateRect(window->parent->handle, &ground);
        }
        Invalidate(*window, part, erase);
    });
}

void ValidateRect(HWND handle, const RECT* area)
{
    OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        if (!window)
            return;
        const RECT update = window->update;
        // A rectangle can't have a hole, so validating a part changes nothing. With an update of
        // {0, 0, 100, 50}, the area {0, 0, 100, 40} leaves it whole.
        const bool all = !area || (area->left <= update.left && area->top <= update.top &&
                                   area->right >= update.right && area->bottom >= update.bottom);
        if (all) {
            window->update = {};
            // The frame counts as drawn too, so FindDirty no longer stops at this window.
            window->erase = window->draw_frame = false;
        }
    });
}

bool GetUpdateRect(HWND handle, RECT& area)
{
    return OnUserInterface([&] {
        const Window* window = FindWindowOf(handle);
        // An unknown window gives an empty area and false, as does one with nothing to draw.
        area = window ? window->update : RECT{};
        return !area.IsEmpty();
    });
}

// ---- WM_PAINT ----

bool FetchPaint(MSG& message)
{
    WindowCore& core = Core();
    if (!core.paint_waits)
        return false;
    // Keeps the screen moving while many windows paint in turn, as the loop doesn't come to rest
    // in between.
    if (GetTickCount64() - shown_at >= show_interval)
        ShowDamage();
    for (Window* top : core.tops) {
        // The message is made up on demand and clears nothing, so the same window is found again
        // until DispatchPaint has dealt with it.
        if (const Window* dirty = FindDirty(*top)) {
            message = {dirty->handle, WM_PAINT, 0, 0, 0, {}};
            return true;
        }
    }
    // Reached only after a search through all windows. A hidden window's update doesn't keep the
    // flag set, but ShowWindow sets it again through InvalidateRect.
    core.paint_waits = false;
    return false;
}

void DispatchPaint(const MSG& message)
{
    if (Window* window = FindWindowOf(message.hwnd))
        PaintNow(*window);
}

void UpdateWindow(HWND handle)
{
    OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        // A window that can't be seen keeps its update for later.
        if (!window || !IsShown(*window))
            return;
        // A window without a ground of its own needs its parent's first.
        if (window->extended_style & WS_EX_TRANSPARENT && window->parent && HasUpdate(*window->parent))
            PaintNow(*window->parent);
        for (int rounds = 0; rounds < 1000; ++rounds) { // a window that always invalidates itself gets its rest later
            // Each round runs a procedure that may destroy windows, so nothing found in the round
            // before is used again.
            window = FindWindowOf(handle);
            Window* dirty = window ? FindDirty(*window) : nullptr;
            if (!dirty)
                break;
            PaintNow(*dirty);
        }
        // Brings the result to the screen before returning, unless this call came from within a
        // WM_PAINT.
        if (window)
            Show(TopOf(*window));
    });
}

HDC BeginPaint(HWND handle, PAINTSTRUCT& paint)
{
    paint = {};
    Window* window = FindWindowOf(handle);
    if (!window)
        return nullptr;
    // Read before the reset below, which comes before any drawing so that whatever is invalidated
    // from here on stays for the next WM_PAINT.
    const bool erase = window->erase;
    paint.rcPaint = Intersect(window->update, GetClient(*window)); // it may have shrunk since
    window->update = {};
    window->erase = false;
    window->invalidated = false;
    paint.hdc = MakeWindowContext(handle, paint.rcPaint, GetClientOrigin(*window));
    // A procedure that returns 0 hasn't erased the ground, so fErase leaves that to whoever
    // paints.
    if (erase)
        paint.fErase = !SendMessageW(handle, WM_ERASEBKGND, reinterpret_cast<WPARAM>(paint.hdc));
    return paint.hdc;
}

void EndPaint(HWND, const PAINTSTRUCT& paint)
{
    // Nothing is presented here: the damage noted on opening waits for ShowDamage or the end of
    // UpdateWindow.
    DeleteDC(paint.hdc);
}

// ---- Drawing at any time ----

HDC GetDC(HWND handle)
{
    // No window means a context in memory, not one on the screen.
    if (!handle)
        return CreateCompatibleDC();
    const HDC dc = OnUserInterface([&]() -> HDC {
        const Window* window = FindWindowOf(handle);
        return window ? MakeWindowContext(handle, GetClient(*window), GetClientOrigin(*window)) : nullptr;
    });
    if (!dc || OnUserInterfaceThread())
        return dc;
    // Another thread draws on a sheet of its own, which ReleaseDC lays over the window.
    const RECT client = GetClientRect(handle);
    // A new ARGB32 surface is fully transparent, so only what the thread draws will cover the
    // window.
    dc->aside.reset(
        cairo_image_surface_create(CAIRO_FORMAT_ARGB32, std::max(1, client.right), std::max(1, client.bottom)));
    // Replaces the function that would open the window's picture, which belongs to the user
    // interface thread.
    dc->open = [dc] { return cairo_create(dc->aside.get()); };
    return dc;
}

HDC GetDC(HWND handle, const RECT& area)
{
    // Looks the window up directly, so this is for the user interface thread only. `area` is in
    // client coordinates.
    const Window* window = FindWindowOf(handle);
    return window ? MakeWindowContext(handle, Intersect(area, GetClient(*window)), GetClientOrigin(*window)) : nullptr;
}

HDC GetWindowDC(HWND handle)
{
    return OnUserInterface([&]() -> HDC {
        const Window* window = FindWindowOf(handle);
        if (!window)
            return nullptr;
        // The zero point is the window's outer corner, so the frame can be drawn on as well.
        return MakeWindowContext(handle, {0, 0, window->place.Width(), window->place.Height()},
                                 GetWindowOrigin(*window));
    });
}

void ReleaseDC(HWND handle, HDC dc)
{
    if (!dc)
        return;
    OnUserInterface([&] {
        // Only if the other thread has drawn at all. This part runs on the user interface thread,
        // so the inner GetDC gives a context on the picture itself, and the inner ReleaseDC shows
        // it.
        if (dc->aside && dc->cairo) {
            const HDC target = GetDC(handle);
            if (target) {
                cairo_set_source_surface(DcCairo(target), dc->aside.get(), 0, 0);
                cairo_paint(DcCairo(target));
            }
            ReleaseDC(handle, target);
        }
        Window* window = FindWindowOf(handle);
        // Has to be read before DeleteDC. A context that was never opened has added no damage and
        // needs no showing.
        const bool drawn = dc->cairo && !dc->aside;
        DeleteDC(dc);
        if (drawn && window && TopOf(*window).top)
            Show(TopOf(*window));
    });
}

// WM_PRINT: a copy of what the window shows.
void PrintWindow(HWND handle, HDC target, UINT flags)
{
    // Paints what is still waiting first, so that the copy isn't out of date.
    UpdateWindow(handle);
    const Window* window = FindWindowOf(handle);
    const RECT client = GetClientRect(handle);
    const HDC source = GetDC(handle);
    BitBlt(target, 0, 0, client.right, client.bottom, source, 0, 0);
    ReleaseDC(handle, source);
    if (!window || !(flags & PRF_OWNED))
        return;
    const std::vector<Window*> tops = Core().tops;
    for (const Window* other : tops) {
        // With PRF_OWNED, visible windows that belong to this one are copied in at the place where
        // they lie over it.
        if (other->owner != handle || !(other->style & WS_VISIBLE))
            continue;
        UpdateWindow(other->handle);
        const RECT place = ScreenToClient(handle, other->place);
        const HDC owned = GetWindowDC(other->handle);
        BitBlt(target, place.left, place.top, place.Width(), place.Height(), owned, 0, 0);
        ReleaseDC(other->handle, owned);
    }
}
