#include "document/style/pen.h"

#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"

#include <algorithm>

void CVX_VornPen::CopyFrom(const CVX_VornPen& other)
{
    const int32_t kept = holder;
    *this = other;
    holder = kept;
}

// Sets

void CVX_VornPenSet::AddPen(std::unique_ptr<CVX_VornPen> pen)
{
    pen->set_name = name;
    pen->set_number = number;
    pens.push_back(std::move(pen));
}

const CVX_VornPen* CVX_VornPenSet::FindPen(const CVX_VornPen& pen) const
{
    for (const auto& held : pens) {
        const CVX_VornPen& other = *held;
        if (other.name == pen.name && other.color.ToColorRef() == pen.color.ToColorRef())
            return &other;
    }
    return nullptr;
}

const CVX_VornPen* CVX_VornPenSet::FindNearest(const CVX_VornColor& color, double& distance) const
{
    const CVX_VornPen* nearest = nullptr;
    for (const auto& pen : pens) {
        const double red = pen->color.red - color.red;
        const double green = pen->color.green - color.green;
        const double blue = pen->color.blue - color.blue;
        const double to_pen = red * red + green * green + blue * blue;
        if (nearest && to_pen >= distance)
            continue;
        nearest = pen.get();
        distance = to_pen;
    }
    return nearest;
}

bool CVX_VornPenSet::Load(const CVX_FilePath& from)
{
    CVX_XmlReader reader;
    if (!reader.Open(from))
        return false;
    pens.clear();
    for (const CVX_XmlElement& element : CVX_XmlNodeList(reader.GetRoot())) {
        if (!element.IsNamed("pen_set"))
            continue;
        std::wstring text;
        if (ReadAttribute(element, "name", text))
            name = text;
        ReadAttribute(element, "lock", locked);
        for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
            if (!child.IsNamed("pen"))
                continue;
            auto pen = std::make_unique<CVX_VornPen>();
            double red = 0, green = 0, blue = 0;
            ReadAttribute(child, "r", red);
            ReadAttribute(child, "g", green);
            ReadAttribute(child, "b", blue);
            pen->color.SetRgb(std::clamp(red, 0.0, 1.0), std::clamp(green, 0.0, 1.0), std::clamp(blue, 0.0, 1.0));
            if (ReadAttribute(child, "name", text))
                pen->name = text;
            AddPen(std::move(pen));
        }
    }
    file = from;
    return true;
}

bool CVX_VornPenSet::Save(const CVX_FilePath* to)
{
    if (to)
        file = *to;
    CVX_XmlWriter writer;
    if (!writer.Open(file, {.header = true}, true))
        return false;
    writer.AppendRaw("<pen_set");
    WriteAttribute(writer, "name", std::wstring_view(name));
    WriteAttribute(writer, "lock", locked);
    writer.AppendRaw(" >\n");
    for (const auto& pen : pens) {
        writer.AppendRaw("<pen");
        WriteAttribute(writer, "r", pen->color.red);
        WriteAttribute(writer, "g", pen->color.green);
        WriteAttribute(writer, "b", pen->color.blue);
        WriteAttribute(writer, "name", std::wstring_view(pen->name));
        writer.AppendRaw(" />\n");
    }
    writer.AppendRaw("</pen_set>\n");
    return writer.Close();
}

// The library

CVX_VornPenLibrary::CVX_VornPenLibrary()
{
    other.name = L"<Other>";
}

const CVX_VornPen* CVX_VornPenLibrary::FindNearestPen(const CVX_VornColor& color) const
{
    double distance = 0;
    const CVX_VornPen* nearest = other.FindNearest(color, distance);
    if (nearest && distance == 0)
        return nearest;
    nearest = nullptr;
    for (const auto& set : sets) {
        double in_set = 0;
        const CVX_VornPen* pen = set->FindNearest(color, in_set);
        if (!pen || (nearest && in_set >= distance))
            continue;
        nearest = pen;
        distance = in_set;
    }
    return nearest;
}

void CVX_VornPenLibrary::LoadFolder(const CVX_FilePath& from)
{
    folder = from;
    for (const CVX_FilePath& file : ListFilesOfKind(from, L"pens")) {
        auto set = std::make_unique<CVX_VornPenSet>();
        if (!set->Load(file))
            continue;
        if (set->name == L"Standard")
            default_set = set.get();
        const auto same = std::ranges::find_if(sets, [&](const auto& loaded) {
            return loaded->name == set->name &&
                   (loaded->file.GetFolder() != file.GetFolder() || loaded->file.GetPath() == file.GetPath());
        });
        if (same != sets.end())
            *same = std::move(set);
        else
            sets.push_back(std::move(set));
    }
}

CVX_VornPenLibrary& GetDefaultPenLibrary()
{
    static CVX_VornPenLibrary library;
    return library;
}
