/*
 * Reads SVG text from a file, unpacking gzip first, or takes it from memory, has it built into a
 * document tree, and walks that tree depth first while calling the client for what is drawn. Each
 * element passes through the same stages: Render decides whether it counts, RenderCovered wraps it
 * in groups for its mask and clip paths, RenderDrawn reports transform, style and content, and
 * markers follow beside it. Uses, covers, tiles and markers lead back into Render through
 * references. Two pieces of shared state keep that finite: the stack of open elements, which stops
 * circles, and a running load, which stops multiplication. Pushes and counts must therefore be
 * undone in reverse order on the way out.
 */
#include "formats/svg/parser/parser.h"

#include "formats/svg/parser/document.h"
#include "formats/svg/parser/pictures.h"
#include "foundation/file_path.h"
#include "imaging/image.h"
#include "platform/system/files.h"

#define ZLIB_CONST
#include <zlib.h>

namespace vxsvgparser {

namespace {

using Type = CVX_SvgElementType;

// Limits the file as it is read and again the text that is unpacked from it, since a small packed
// file can grow enormously.
constexpr size_t LargestText = 200'000'000;

// References can multiply a drawing without end. When they have added this much, further ones stay empty.
constexpr size_t LargestRepeatedLoad = LargestLoad / 4;
constexpr size_t PictureLoad = 5000; // each is written to the disk
// With a budget of 30,000,000 / 4 = 7,500,000, this allows at most 1500 covered elements inside
// other covers, fewer once their content is counted.
constexpr size_t CoverLoad = 5000; // of a mask or clip path in another: all that lies below is measured and drawn apart

// A file that is cut off or damaged gives what lies before the fault.
std::optional<std::string> Unpack(std::string_view packed)
{
    // The zeros matter: inflateInit2 reads the allocator fields, and null there selects zlib's
    // own.
    z_stream stream = {};
    if (inflateInit2(&stream, MAX_WBITS + 16) != Z_OK) // with a gzip header
        return std::nullopt;
    stream.next_in = reinterpret_cast<const Bytef*>(packed.data());
    stream.avail_in = static_cast<uInt>(packed.size());
    std::string text;
    // Any status but Z_OK ends the loop: the end of the last member, damaged data, or Z_BUF_ERROR
    // when the input runs out early. The size is tested before each block, so the text exceeds the
    // limit by at most one block.
    for (int status = Z_OK; status == Z_OK && text.size() <= LargestText;) {
        char block[65536];
        stream.next_out = reinterpret_cast<Bytef*>(block);
        stream.avail_out = sizeof block;
        status = inflate(&stream, Z_NO_FLUSH);
        // Appended before the status is judged, so that what was decoded ahead of a fault is kept.
        text.append(block, sizeof block - stream.avail_out);
        // The reset leaves next_in and avail_in alone and gives Z_OK, so the next turn goes on
        // with the following member. If other bytes follow instead, its header check fails and the
        // text so far stands.
        if (status == Z_STREAM_END && stream.avail_in > 0) // several members in a row
            status = inflateReset(&stream);
    }
    inflateEnd(&stream);
    // Unlike a damaged text, one that is too long is given up entirely.
    return text.size() <= LargestText ? std::optional(std::move(text)) : std::nullopt;
}

// Serves for one document: the load that it has counted is never set back.
class Walk {
public:
    Walk(const CVX_FilePath& file, CVX_SvgParserCallbacks& client) : file_(file), client_(client) {}

    // `use` is what refers to this element.
    void Render(const CVX_SvgElement& element, const UseData* use = nullptr)
    {
        const bool is_symbol = element.type == Type::Symbol && !use;
        // Afford comes last because asking already adds to the load; elements that are refused for
        // other reasons cost nothing. The depth counts everything in open_, so what a use refers
        // to lies deeper than the use itself.
        if (!IsDrawn(element.type) || is_symbol || !element.style.is_displayed || open_.size() > DeepestElement ||
            !Afford(ElementLoad))
            return;
        // Must precede the content: a use inside this element that refers back to it then resolves
        // to null, where it would otherwise recurse.
        open_.push_back(&element);
        RenderCovered(element, use);
        open_.pop_back();
    }

private:
    // Whether there is room for it; only what references repeat is counted.
    bool Afford(size_t load) { return references_ == 0 || (repeated_load_ += load) <= LargestRepeatedLoad; }

    // Null also for an element that is being reported already
    const CVX_SvgElement* Resolve(CVX_SvgReference reference) const
    {
        // Null at either level: the element has no such reference, or its id names nothing in the
        // document.
        const CVX_SvgElement* element = reference ? *reference : nullptr;
        return element && std::ranges::find(open_, element) == open_.end() ? element : nullptr;
    }

    // The mask and the clip path of an element, and the clip paths of those
    std::vector<const CVX_SvgElement*> FindCovers(const CVX_SvgElementStyle& style) const
    {
        std::vector<const CVX_SvgElement*> covers;
        if (const CVX_SvgElement* mask = Resolve(style.mask); mask && mask->type == Type::Mask)
            covers.push_back(mask);
        const CVX_SvgElement* clip_path = Resolve(style.clip_path);
        // A clip path can be clipped by another. The search in covers ends a circle such as a, b,
        // a, which open_ can't reveal because none of them is open yet.
        while (clip_path && clip_path->type == Type::ClipPath && std::ranges::find(covers, clip_path) == covers.end()) {
            covers.push_back(clip_path);
            clip_path = Resolve(clip_path->style.clip_path);
        }
        return covers;
    }

    // Opens one group per cover, the first outermost. With mask m and clip path a, itself clipped
    // by b, the groups open as m, a, b; then comes the element, then cover b and the end of its
    // group, then a, then m.
    void RenderCovered(const CVX_SvgElement& element, const UseData* use)
    {
        const std::vector<const CVX_SvgElement*> covers = FindCovers(element.style);
        // Too many covers within covers leave the element out altogether; it isn't drawn
        // uncovered.
        if (open_covers_ > 0 && !covers.empty() && !Afford(CoverLoad))
            return;
        for (const CVX_SvgElement* cover : covers) {
            client_.OnBeginCoveredGroup(element.title, cover->type == Type::Mask ? ClipMode::Mask : ClipMode::Path);
            // Only the outermost group gets the transform. The inner groups and the element lie
            // within it and would apply it again.
            if (cover == covers.front())
                client_.OnTransform(GetTransform(element), element.origin);
        }
        RenderDrawn(element, use, !covers.empty());
        for (size_t i = covers.size(); i-- > 0;) {
            RenderCover(*covers[i]);
            client_.OnEndCoveredGroup();
        }
    }

    static CVX_Matrix3x3 GetTransform(const CVX_SvgElement& element)
    {
        // In SVG, x and y of a use act as a further translation inside its own transform.
        if (element.type != Type::Use)
            return element.transform;
        const Box& box = std::get<UseData>(element.data).box;
        return CVX_Matrix3x3::Product(Translation({box.x.value, box.y.value}), element.transform);
    }

    // Texts are groups when parts of them have looks of their own.
    static bool IsGroup(const CVX_SvgElement& element)
    {
        const auto* text = std::get_if<TextData>(&element.data);
        // Reads letters[0] only when called for a letter, so an empty text is fine and counts as
        // no group. A text whose letters all lie in the same span is no group either.
        const auto is_other = [&](const TextLetter& letter) { return letter.holder != text->letters[0].holder; };
        return element.type == Type::Svg || element.type == Type::Group || element.type == Type::Use ||
               element.type == Type::Symbol || (text && std::ranges::any_of(text->letters, is_other));
    }

    // `is_placed` says that a covered group has received the transform already. The kind is
    // determined once, so that the begin and end calls match.
    void RenderDrawn(const CVX_SvgElement& element, const UseData* use, bool is_placed)
    {
        const bool is_group = IsGroup(element);
        is_group ? client_.OnBeginGroup(element.title) : client_.OnBeginElement(element.title);
        if (!is_placed)
            client_.OnTransform(GetTransform(element), element.origin);
        if (const auto* own = std::get_if<ViewportData>(&element.data)) {
            // A copy, because another use may show the same symbol in another size. A use with
            // width 40 and no height turns a box of 100 by 100 into 40 by 100.
            ViewportData viewport = *own; // its size may come from the element that uses it
            if (use && use->box.width.value != OwnSize)
                viewport.box.width = use->box.width;
            if (use && use->box.height.value != OwnSize)
                viewport.box.height = use->box.height;
            client_.OnApplyViewport(viewport);
        }
        client_.OnSetStyle(element.style);
        // A hidden group is still walked, as its children may be visible by their own style. A
        // hidden shape begins and ends without content.
        if (is_group || element.style.is_visible.value_or(true)) {
            RenderContent(element);
            // Texts are left out here because RenderText does this for each run.
            if (!is_group && element.type != Type::Text)
                FillWithTiles();
        }
        const bool has_nodes = element.type == Type::Path || element.type == Type::Line;
        // Asked for before the element ends, since the client answers for the one that began last;
        // drawn after it, since markers stand beside it.
        const std::vector<MarkerPlace> markers = has_nodes ? client_.ListMarkers() : std::vector<MarkerPlace>();
        is_group ? client_.OnEndGroup() : client_.OnEndElement();
        // The element's own transform ended with it, so the marker has to bring it along, unless a
        // covered group around both still applies it.
        for (const MarkerPlace& place : markers)
            RenderMarker(place, is_placed ? CVX_Matrix3x3() : GetTransform(element));
    }

    // The element that is being reported, which may have inherited its pattern
    void FillWithTiles()
    {
        // Takes the nearest element that sets a fill at all. A plain color there has no pattern to
        // resolve and so hides a pattern farther out.
        const auto sets_fill = [](const CVX_SvgElement* element) { return element->style.fill.has_value(); };
        const auto found = std::find_if(open_.rbegin(), open_.rend(), sets_fill);
        const CVX_SvgElement* pattern = found == open_.rend() ? nullptr : Resolve((*found)->style.fill->reference);
        if (pattern && pattern->type == Type::Pattern)
            RenderTile(*pattern);
    }

    // Completes the pattern along its chain of references, then draws the content of the first one
    // in the chain that has children.
    void RenderTile(const CVX_SvgElement& pattern)
    {
        CVX_SvgPatternDef complete = std::get<CVX_SvgPatternDef>(pattern.data);
        const CVX_SvgElement* content = &pattern;
        // The depth bound also ends a circle of patterns that refer to each other.
        for (int depth = 0; depth < DeepestElement && complete.base && *complete.base; ++depth) {
            const auto* from = std::get_if<CVX_SvgPatternDef>(&(*complete.base)->data);
            if (!from)
                break;
            content = content->children.empty() ? *complete.base : content;
            // Keeps a value that is there, so the pattern nearest to the shape wins and those
            // farther along only fill gaps.
            const auto take = [](auto& held, const auto& other) { held = held ? held : other; };
            for (size_t i = 0; i < complete.place.size(); ++i)
                take(complete.place[i], from->place[i]);
            take(complete.fits_box, from->fits_box);
            take(complete.content_fits_box, from->content_fits_box);
            take(complete.transform, from->transform);
            take(complete.view_box, from->view_box);
            complete.base = from->base;
        }
        // No tiles are begun inside masks and clip paths. When the client declines, OnEndTile must
        // not be called either.
        if (open_covers_ > 0 || !client_.OnBeginTile(pattern, complete))
            return;
        // From where the content is written, which may be another pattern than the one that the
        // shape names.
        InheritStyle(*content);
        // While it is open, a shape in the tile that is filled with this same pattern gets no tile
        // of its own.
        open_.push_back(&pattern);
        ++references_;
        RenderChildren(*content);
        --references_;
        open_.pop_back();
        client_.OnEndTile();
    }

    // Builds the matrix step by step, from the marker's content out to the coordinates around the
    // element. `place.marker` must be a marker element, not null. Without a view box, with
    // reference point (5, 5), stroke width 2, no turn and a node at (100, 50), the content's point
    // (7, 5) becomes (2, 0), then (4, 0), then (104, 50).
    void RenderMarker(const MarkerPlace& place, const CVX_Matrix3x3& outer)
    {
        const auto& marker = std::get<CVX_SvgMarkerDef>(place.marker->data);
        if (std::ranges::find(open_, place.marker) != open_.end() || !Afford(ElementLoad))
            return;
        CVX_Matrix3x3 matrix;
        Point reference = {marker.x.value, marker.y.value};
        if (const auto& seen = marker.view_box; seen && seen->width > 0 && seen->height > 0) {
            matrix = FitInto(*seen, {marker.width.value, marker.height.value});
            // The reference point is given in the view box's coordinates, so it has to go through
            // the same fit before it is subtracted.
            reference = matrix.Map(reference);
        }
        matrix.Translate(-reference.x, -reference.y);
        const double size = marker.grows_with_stroke ? place.stroke_width : 1;
        matrix.Scale(size, size);
        // A line that leaves its start at 30 degrees gives 210 for a marker that is turned back
        // there. A marker that doesn't turn with the line ignores this and uses its fixed angle.
        const double angle = place.angle + (marker.is_turned_back && place.is_start ? 180 : 0);
        matrix.Rotate(-(marker.is_turned ? angle : marker.angle));
        matrix.Translate(place.at.x, place.at.y);
        matrix.Concat(outer);

        client_.OnBeginMarker(place, matrix);
        InheritStyle(*place.marker);
        open_.push_back(place.marker);
        ++references_;
        RenderChildren(*place.marker);
        --references_;
        open_.pop_back();
        client_.OnEndMarker();
    }

    // Follows the parents in the document, not open_: referenced content takes its style from
    // where it is written. Reports the outermost first, so that nearer styles come later and can
    // override.
    void InheritStyle(const CVX_SvgElement& innermost)
    {
        std::vector<const CVX_SvgElement*> outer; // the innermost first
        for (const CVX_SvgElement* element = &innermost; element; element = element->parent)
            outer.push_back(element);
        while (!outer.empty()) {
            client_.OnInheritStyle(outer.back()->style);
            outer.pop_back();
        }
    }

    void RenderCover(const CVX_SvgElement& cover)
    {
        client_.OnBeginCover(cover);
        InheritStyle(cover);
        open_.push_back(&cover);
        ++references_;
        // While this is above zero, further covers cost CoverLoad and tiles are left out.
        ++open_covers_;
        RenderChildren(cover);
        --open_covers_;
        --references_;
        open_.pop_back();
        client_.OnEndCover();
    }

    void RenderChildren(const CVX_SvgElement& element)
    {
        for (const CVX_SvgElement* child : element.children) {
            // Leaves the loop as soon as the budget is spent, where Render would refuse the
            // remaining children one by one. It also charges for children that draw nothing.
            if (!Afford(1))
                return;
            Render(*child);
        }
    }

    void RenderContent(const CVX_SvgElement& element)
    {
        // Type and data must match, or std::get throws. The default serves svg, groups and
        // symbols; types that aren't drawn where they stand were refused by Render.
        switch (element.type) {
        case Type::Use: return RenderUse(std::get<UseData>(element.data));
        case Type::Path: return RenderPath(std::get<CVX_SvgPathData>(element.data));
        case Type::Circle:
        case Type::Ellipse: {
            const auto& ellipse = std::get<EllipseData>(element.data);
            // A radius of zero or less draws nothing; the element itself is still reported, with
            // its style. Rectangles are treated alike.
            return ellipse.rx.value > 0 && ellipse.ry.value > 0 ? client_.OnRenderEllipse(ellipse) : void();
        }
        case Type::Line: return client_.OnRenderLine(std::get<LineData>(element.data));
        case Type::Rect: {
            const auto& rect = std::get<RectData>(element.data);
            return rect.box.width.value > 0 && rect.box.height.value > 0 ? client_.OnRenderRect(rect) : void();
        }
        case Type::Text: return RenderText(std::get<TextData>(element.data), IsGroup(element));
        case Type::Image: return RenderImage(std::get<ImageData>(element.data));
        default: return RenderChildren(element);
        }
    }

    void RenderUse(const UseData& use)
    {
        const CVX_SvgElement* used = Resolve(use.reference);
        if (!used)
            return;
        // From here on the load is counted, for the element and all below it. Passing the use on
        // lets a symbol be drawn and take its size.
        ++references_;
        Render(*used, &use);
        --references_;
    }

    void RenderPath(const CVX_SvgPathData& path)
    {
        // Testing references_ first spares measuring paths that are drawn only where they stand.
        if (references_ > 0 && !Afford(GetLoad(path)))
            return;
        // Moves on by what each step consumes, without a check: `numbers` must hold 2 for a move
        // or line, 6 for a cubic, 4 for a quadratic and 7 for an arc. A move and a cubic take 8.
        const double* numbers = path.numbers.data();
        const auto point = [&](int index) { return Point{numbers[index], numbers[index + 1]}; };
        for (const CVX_SvgPathData::Step step : path.steps) {
            switch (step) {
            case CVX_SvgPathData::Move:
                client_.OnMoveTo(point(0));
                numbers += 2;
                break;
            case CVX_SvgPathData::Line:
                client_.OnLineTo(point(0));
                numbers += 2;
                break;
            case CVX_SvgPathData::Cubic:
                client_.OnCurveTo(point(0), point(2), point(4));
                numbers += 6;
                break;
            case CVX_SvgPathData::Quadratic:
                client_.OnQuadraticCurveTo(point(0), point(2));
                numbers += 4;
                break;
            case CVX_SvgPathData::Arc:
                client_.OnArcTo({numbers[0], numbers[1], numbers[2], numbers[3] != 0, numbers[4] != 0, point(5)});
                numbers += 7;
                break;
            case CVX_SvgPathData::Close: client_.OnClosePath(); break;
            }
        }
    }

    void RenderText(const TextData& text, bool is_group)
    {
        if (text.has_others)
            client_.OnMissingText();
        // Inside references, 7,500,000 / 200 = 37,500 letters would use up the whole budget.
        if (!Afford(text.letters.size() * LetterLoad))
            return;
        for (TextRun& run : client_.LayOutText(text)) {
            if (is_group)
                client_.OnBeginElement(run.holder->title);
            // One call is enough, since a span's style already includes those of the spans around
            // it.
            if (run.holder->type == Type::Span)
                client_.OnInheritStyle(run.holder->style);
            client_.OnRenderText(run);
            // Makes the run's holder the first place where FillWithTiles looks for a fill, before
            // the text and its groups.
            open_.push_back(run.holder);
            FillWithTiles();
            open_.pop_back();
            if (is_group)
                client_.OnEndElement();
        }
    }

    void RenderImage(const ImageData& image)
    {
        // A picture that the client knows needs no loading. If the budget refuses here, it refuses
        // below as well, because the load only grows, and the image is reported missing.
        if (Afford(PictureLoad) && client_.OnRenderKnownImage(image))
            return;
        const int is_linked = !image.reference.starts_with("data:"); // a file can be named again and again too
        // Makes Afford count linked files even outside of references.
        references_ += is_linked;
        std::optional<LoadedPicture> loaded;
        // Asked before loading, which is the costly part. Embedded data of 1,600,000 characters
        // adds 100,000 to the 5000. The pixels are known only afterwards and are charged then.
        if (Afford(PictureLoad + image.reference.size() / 16))
            loaded = LoadPicture(image.reference, file_);
        if (loaded && Afford(loaded->picture.pixels.size() / 64))
            client_.OnRenderImage(loaded->picture, loaded->file, image);
        else
            client_.OnMissingImage();
        references_ -= is_linked;
    }

    const CVX_FilePath& file_;
    CVX_SvgParserCallbacks& client_;
    std::vector<const CVX_SvgElement*> open_; // being reported, the innermost last
    // Tiles and markers raise references_ too, as does a linked picture while it is loaded.
    int references_ = 0, open_covers_ = 0;    // open use elements, clip paths and masks; the latter two
    // Grows by refused loads too, so once it is over the limit, everything further inside
    // references is refused, while content outside them still passes.
    size_t repeated_load_ = 0;
};

void Report(const CVX_SvgDocument& document, const CVX_FilePath& file, CVX_SvgParserCallbacks& client)
{
    // Without a root the client gets no call at all.
    if (const CVX_SvgElement* root = document.GetRoot())
        Walk(file, client).Render(*root);
}

} // namespace

std::optional<std::string> CVX_SvgParser::ReadText(const CVX_FilePath& file)
{
    std::optional<std::string> bytes =
        IsRegularFile(file.GetPath()) ? ReadWholeFile(file.GetPath(), LargestText) : std::nullopt;
    // These two bytes open every gzip file. The move spares a copy of a plain text.
    return bytes && bytes->starts_with("\x1f\x8b") ? Unpack(*bytes) : std::move(bytes);
}

// True means only that the text could be read; a malformed one, even without a root, gives true as
// well.
bool CVX_SvgParser::ParseFile(const CVX_FilePath& file)
{
    std::optional<std::string> text = ReadText(file);
    if (!text)
        return false;
    const CVX_SvgDocument document(*text);
    // Frees up to 200 MB before the walk, which must not reach into the text any more.
    text.reset();
    Report(document, file, client_);
    return true;
}

void CVX_SvgParser::ParseMemory(std::string_view text)
{
    // Both temporaries live until Report returns. Packed data isn't recognized here, and pictures
    // are looked up with an empty path.
    Report(CVX_SvgDocument(text), {}, client_);
}

} // namespace vxsvgparser
