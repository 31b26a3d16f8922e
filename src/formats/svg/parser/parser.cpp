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

constexpr size_t LargestText = 200'000'000;

// References can multiply a drawing without end. When they have added this much, further ones stay empty.
constexpr size_t LargestRepeatedLoad = LargestLoad / 4;
constexpr size_t PictureLoad = 5000; // each is written to the disk

// A file that is cut off or damaged gives what lies before the fault.
std::optional<std::string> Unpack(std::string_view packed)
{
    z_stream stream = {};
    if (inflateInit2(&stream, MAX_WBITS + 16) != Z_OK) // with a gzip header
        return std::nullopt;
    stream.next_in = reinterpret_cast<const Bytef*>(packed.data());
    stream.avail_in = static_cast<uInt>(packed.size());
    std::string text;
    for (int status = Z_OK; status == Z_OK && text.size() <= LargestText;) {
        char block[65536];
        stream.next_out = reinterpret_cast<Bytef*>(block);
        stream.avail_out = sizeof block;
        status = inflate(&stream, Z_NO_FLUSH);
        text.append(block, sizeof block - stream.avail_out);
        if (status == Z_STREAM_END && stream.avail_in > 0) // several members in a row
            status = inflateReset(&stream);
    }
    inflateEnd(&stream);
    return text.size() <= LargestText ? std::optional(std::move(text)) : std::nullopt;
}

class Walk {
public:
    Walk(const CVX_SvgDocument& document, const CVX_FilePath& file, CVX_SvgParserCallbacks& client)
        : document_(document), file_(file), client_(client)
    {
    }

    // `use` is the element that refers to this one.
    void Render(const CVX_SvgElement& element, const LinkData* use = nullptr)
    {
        if (!element.style.is_displayed || open_.size() > DeepestElement || !Afford(ElementLoad))
            return;
        open_.push_back(&element);
        switch (element.type) {
        case Type::Defs: client_.OnSetStyle(element.style); break;
        case Type::Gradient:
        case Type::Pattern:
        case Type::ClipPath:
        case Type::Mask:
        case Type::Marker:
        case Type::Style: break;
        default: RenderDrawn(element, use);
        }
        open_.pop_back();
    }

private:
    // Whether there is room for it; only what references repeat is counted.
    bool Afford(size_t load) { return references_ == 0 || (repeated_load_ += load) <= LargestRepeatedLoad; }

    // Null for an element that is being reported already
    const CVX_SvgElement* IfNotOpen(const CVX_SvgElement* element) const
    {
        return element && std::ranges::find(open_, element) == open_.end() ? element : nullptr;
    }

    // A symbol takes its size from the element that uses it.
    static std::optional<ViewportData> GetViewport(const CVX_SvgElement& element, const LinkData* use)
    {
        const ViewportData* own = std::get_if<ViewportData>(&element.data);
        if (!own || !own->view_box || (element.type == Type::Symbol && !use))
            return std::nullopt;
        ViewportData viewport = *own;
        if (element.type == Type::Symbol) {
            viewport.box.width = use->box.width;
            viewport.box.height = use->box.height;
        }
        const double least = std::min(
            {viewport.box.width.value, viewport.box.height.value, own->view_box->width, own->view_box->height});
        return least > 0 ? std::optional(viewport) : std::nullopt;
    }

    static CVX_Matrix3x3 GetTransform(const CVX_SvgElement& element)
    {
        if (element.type != Type::Use)
            return element.transform;
        const Box& box = std::get<LinkData>(element.data).box;
        return CVX_Matrix3x3::Product(Translation({box.x.value, box.y.value}), element.transform);
    }

    void RenderDrawn(const CVX_SvgElement& element, const LinkData* use)
    {
        const std::optional<ViewportData> viewport = GetViewport(element, use);
        const bool is_group =
            viewport || element.type == Type::Svg || element.type == Type::Group || element.type == Type::Use;
        const CVX_SvgElement* clip_path = IfNotOpen(element.style.clip_path);
        const CVX_SvgElement* mask = clip_path ? nullptr : IfNotOpen(element.style.mask);
        const CVX_SvgElement* cover = clip_path ? clip_path : mask;

        if (cover) {
            clip_path ? client_.OnBeginClipGroup(element.id) : client_.OnBeginMaskGroup(element.id);
            client_.OnTransform(GetTransform(element));
        }
        if (is_group)
            client_.OnBeginGroup(element.id, element.style);
        else if (!cover)
            client_.OnBeginElement(element.id);
        if (viewport)
            client_.OnApplyViewBox(*viewport->view_box, viewport->box);
        else if (!cover)
            client_.OnTransform(GetTransform(element));
        client_.OnSetStyle(element.style);
        if (cover)
            RenderCover(*cover);
        if (cover && !is_group)
            client_.OnBeginElement(element.id);

        if (is_group || element.style.is_visible)
            RenderContent(element);

        is_group ? client_.OnEndGroup() : client_.OnEndElement();
        if (cover)
            clip_path ? client_.OnEndClipGroup() : client_.OnEndMaskGroup();
    }

    // A clip path or a mask
    void RenderCover(const CVX_SvgElement& cover)
    {
        const bool clips = cover.type == Type::ClipPath;
        clips ? client_.OnBeginClipPath(cover.id) : client_.OnBeginMask(cover.id);
        open_.push_back(&cover);
        ++references_;
        RenderChildren(cover);
        --references_;
        open_.pop_back();
        clips ? client_.OnEndClipPath() : client_.OnEndMask();
    }

    void RenderChildren(const CVX_SvgElement& element)
    {
        for (const CVX_SvgElement* child : element.children) {
            if (!Afford(1))
                return;
            Render(*child);
        }
    }

    void RenderContent(const CVX_SvgElement& element)
    {
        switch (element.type) {
        case Type::Use: return RenderUse(std::get<LinkData>(element.data));
        case Type::Symbol: return uses_ > 0 ? RenderChildren(element) : void();
        case Type::Path: return RenderPath(std::get<CVX_SvgPathData>(element.data));
        case Type::Circle:
        case Type::Ellipse: {
            const auto& ellipse = std::get<EllipseData>(element.data);
            return ellipse.rx.value != 0 && ellipse.ry.value != 0 ? client_.OnRenderEllipse(ellipse) : void();
        }
        case Type::Line: return client_.OnRenderLine(std::get<LineData>(element.data));
        case Type::Rect: return client_.OnRenderRect(std::get<RectData>(element.data));
        case Type::Text: return client_.OnRenderText(std::get<TextData>(element.data));
        case Type::Image: return RenderImage(std::get<LinkData>(element.data));
        default: return RenderChildren(element);
        }
    }

    void RenderUse(const LinkData& use)
    {
        const CVX_SvgElement* used =
            use.reference.empty() ? nullptr : IfNotOpen(document_.Find(std::string_view(use.reference).substr(1)));
        if (!used || !used->can_be_used)
            return;
        ++uses_, ++references_;
        Render(*used, &use);
        --uses_, --references_;
    }

    void RenderPath(const CVX_SvgPathData& path)
    {
        if (references_ > 0 && !Afford(GetLoad(path)))
            return;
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

    void RenderImage(const LinkData& image)
    {
        if (image.box.width.value <= 0 || image.box.height.value <= 0)
            return;
        const int is_linked = !image.reference.starts_with("data:"); // a file can be named again and again too
        references_ += is_linked;
        CVX_Image picture;
        if (Afford(PictureLoad + image.reference.size() / 16) && LoadPicture(image.reference, file_, picture) &&
            Afford(picture.pixels.size() / 64))
            client_.OnRenderImage(picture, image.box);
        references_ -= is_linked;
    }

    const CVX_SvgDocument& document_;
    const CVX_FilePath& file_;
    CVX_SvgParserCallbacks& client_;
    std::vector<const CVX_SvgElement*> open_; // being reported, the innermost last
    int uses_ = 0;                            // open use elements
    int references_ = 0;                      // those, and open clip paths and masks
    size_t repeated_load_ = 0;
};

void Report(const CVX_SvgDocument& document, const CVX_FilePath& file, CVX_SvgParserCallbacks& client)
{
    if (const CVX_SvgElement* root = document.GetRoot())
        Walk(document, file, client).Render(*root);
}

} // namespace

std::optional<std::string> CVX_SvgParser::ReadText(const CVX_FilePath& file)
{
    std::optional<std::string> bytes =
        IsRegularFile(file.GetPath()) ? ReadWholeFile(file.GetPath(), LargestText) : std::nullopt;
    return bytes && bytes->starts_with("\x1f\x8b") ? Unpack(*bytes) : std::move(bytes);
}

bool CVX_SvgParser::ParseFile(const CVX_FilePath& file)
{
    std::optional<std::string> text = ReadText(file);
    if (!text)
        return false;
    const CVX_SvgDocument document(*text);
    text.reset();
    Report(document, file, client_);
    return true;
}

void CVX_SvgParser::ParseMemory(std::string_view text)
{
    Report(CVX_SvgDocument(text), {}, client_);
}

} // namespace vxsvgparser
