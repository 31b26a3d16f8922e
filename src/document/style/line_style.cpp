#include "document/style/line_style.h"

#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "platform/system/fork_lock.h"

#include <algorithm>
#include <cmath>

namespace {

ForkLock styles_mutex;

constexpr size_t ScoreStyle = 1; // among the built-in ones

// The attributes of a style's lengths: "p0" to "p9"
std::string LengthName(size_t index)
{
    return "p" + std::to_string(index);
}

CVX_FilePath UserStylesFile(const CVX_FilePath& folder)
{
    CVX_FilePath file;
    file.CombineFolder(L"custom_strokes.xml", folder);
    return file;
}

} // namespace

void CVX_VornLineStyle::Normalize()
{
    const auto end = std::ranges::find_if(lengths, [](double length) { return !(length > 0) || std::isinf(length); });
    stroke_sz = static_cast<int32_t>(end - lengths.begin());
    if (stroke_sz % 2 == 1) {
        lengths[stroke_sz] = lengths[stroke_sz - 1];
        ++stroke_sz;
    }
}

std::vector<double> CVX_VornLineStyle::GetPattern() const
{
    CVX_VornLineStyle counted = *this;
    counted.Normalize();
    return {counted.lengths.begin(), counted.lengths.begin() + counted.stroke_sz};
}

bool CVX_VornLineStyle::Equals(const CVX_VornLineStyle& other) const
{
    return stroke_custom == other.stroke_custom && stroke_sz == other.stroke_sz &&
           std::equal(lengths.begin(), lengths.begin() + stroke_sz, other.lengths.begin());
}

void CVX_VornLineStyle::DrawPreview(HDC dc, const CVX_Rect& area) const
{
    const int y = area.top + area.Height() / 2;
    const int right = area.right - 4;
    double x = area.left + 4;
    for (int index = 0; x < right; ++index) {
        const double end = stroke_sz > 0 ? x + std::max(lengths[index % stroke_sz], 1.0) : right;
        if (index % 2 == 0) {
            MoveToEx(dc, static_cast<int>(x), y);
            LineTo(dc, static_cast<int>(std::min<double>(end, right)), y);
        }
        x = end;
    }
}

std::vector<CVX_VornLineStyle*> CVX_VornLineStyleList::GetStyles() const
{
    const std::lock_guard lock(styles_mutex);
    std::vector<CVX_VornLineStyle*> styles;
    for (const auto& style : styles_)
        styles.push_back(style.get());
    return styles;
}

void CVX_VornLineStyleList::AddBuiltInStyles()
{
    static constexpr double built_in[][2] = {{0, 0}, {6, 6}, {6, 3}, {5, 2}, {4, 4}, {2, 2}};
    for (const auto& [dash, gap] : built_in) {
        auto style = std::make_unique<CVX_VornLineStyle>();
        style->lengths = {dash, gap};
        style->Normalize();
        Add(std::move(style));
    }
}

CVX_VornLineStyle* CVX_VornLineStyleList::Add(std::unique_ptr<CVX_VornLineStyle> style)
{
    const std::lock_guard lock(styles_mutex);
    return styles_.emplace_back(std::move(style)).get();
}

CVX_VornLineStyle* CVX_VornLineStyleList::FindEqual(const CVX_VornLineStyle& style) const
{
    const std::lock_guard lock(styles_mutex);
    const auto found = std::ranges::find_if(styles_, [&](const auto& other) { return other->Equals(style); });
    return found != styles_.end() ? found->get() : nullptr;
}

CVX_VornLineStyle* CVX_VornLineStyleList::FindStored(CVX_VornLineStyle stored)
{
    stored.Normalize();
    const std::lock_guard lock(styles_mutex);
    CVX_VornLineStyle* equal = FindEqual(stored);
    return equal || !stored.stroke_custom ? equal : Add(std::make_unique<CVX_VornLineStyle>(stored));
}

CVX_VornLineStyle* CVX_VornLineStyleList::GetScoreStyle() const
{
    const std::lock_guard lock(styles_mutex);
    return styles_.size() > ScoreStyle ? styles_[ScoreStyle].get() : nullptr;
}

bool CVX_VornLineStyleList::Load()
{
    CVX_XmlReader reader;
    if (!reader.Open(UserStylesFile(folder)))
        return false;
    for (const CVX_XmlElement& element : CVX_XmlNodeList(reader.GetRoot())) {
        if (!element.IsNamed("custom_stroke"))
            continue;
        auto style = std::make_unique<CVX_VornLineStyle>();
        for (size_t index = 0; index < style->lengths.size(); ++index)
            ReadAttribute(element, LengthName(index).c_str(), style->lengths[index]);
        style->stroke_custom = true;
        style->Normalize();
        if (!FindEqual(*style))
            Add(std::move(style));
    }
    return true;
}

bool CVX_VornLineStyleList::Save() const
{
    CVX_XmlWriter writer;
    if (!writer.Open(UserStylesFile(folder), {.header = true}, true))
        return false;
    for (const CVX_VornLineStyle* style : GetStyles()) {
        if (!style->stroke_custom)
            continue;
        writer.AppendRaw("<custom_stroke");
        WriteAttribute(writer, "sz", style->stroke_sz);
        for (size_t index = 0; index < style->lengths.size(); ++index)
            WriteAttribute(writer, LengthName(index).c_str(), style->lengths[index]);
        writer.AppendRaw(" />\n");
    }
    return writer.Close();
}

CVX_VornLineStyleList& GetLineStyleList()
{
    static CVX_VornLineStyleList list;
    return list;
}
