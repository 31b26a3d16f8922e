// Files that are put together byte by byte, and what importers make of them.
#pragma once

#include "document/pictures/picture_files.h"
#include "formats/foreign/foreign_importer.h"
#include "platform/system/format.h"
#include "testing/disk.h"

#include <fstream>
#include <gtest/gtest.h>
#include <random>

template<class Number>
std::string BytesOf(std::initializer_list<Number> numbers)
{
    return {reinterpret_cast<const char*>(numbers.begin()), sizeof(Number) * numbers.size()};
}
inline std::string U8(auto... numbers)
{
    return BytesOf({static_cast<uint8_t>(numbers)...});
}
inline std::string U16(auto... numbers)
{
    return BytesOf({static_cast<uint16_t>(numbers)...});
}
inline std::string U32(auto... numbers)
{
    return BytesOf({static_cast<uint32_t>(numbers)...});
}
inline std::string F32(auto... numbers)
{
    return BytesOf({static_cast<float>(numbers)...});
}
inline std::string F64(auto... numbers)
{
    return BytesOf({static_cast<double>(numbers)...});
}

// Bytes that mean nothing, and upset a reader that takes them for a count
inline std::string Unused(size_t bytes)
{
    return std::string(bytes, '\xEE');
}
inline std::string UnusedWords(size_t words)
{
    return Unused(4 * words);
}

inline std::string Padded(std::string bytes, size_t size)
{
    bytes.resize(size);
    return bytes;
}

inline uint32_t ColorOf(const CVX_VornObject& shape, Agreement (CVX_VornObject::*getter)(CVX_VornColor&) const)
{
    CVX_VornColor color;
    (shape.*getter)(color);
    return color.ToColorRef();
}

inline FillType FillTypeOf(const CVX_VornObject& shape)
{
    FillType type = FillType::Keep;
    shape.GetFillType(type);
    return type;
}

class ForeignFiles : public testing::Test {
protected:
    ForeignFiles() { SetSideFileFolder(CVX_FilePath(folder.Path())); }
    ~ForeignFiles() override { SetSideFileFolder(side_files_before_); }

    CVX_FilePath Write(std::string_view bytes, const wchar_t* name = L"design.ext") const
    {
        std::ofstream(NativePath(folder.Path(name))) << bytes;
        return CVX_FilePath(folder.Path(name));
    }

    template<class Importer>
    ObjectPtr Import(std::string_view bytes)
    {
        Importer importer;
        ObjectPtr drawing = importer.Import(Write(bytes));
        error = importer.GetError();
        EXPECT_EQ(drawing == nullptr, importer.error_code != 0);
        return drawing;
    }

    // The nodes in `unit`, "~" before the end of a curve, "z" behind a closed contour; containers in brackets
    std::string Describe(const CVX_VornObject* object) const
    {
        if (!object)
            return "none";
        std::string text;
        for (const ObjectPtr& child : object->Children())
            text += (text.empty() ? "" : " | ") + Describe(child.get());
        if (object->IsContainer())
            return "[" + text + "]";
        for (const auto& contour : object->Path().Subpaths()) {
            text += text.empty() ? "" : ";";
            for (const CVX_VornPathPoint* point : contour->Points()) {
                if (!point->IsControl())
                    text += (text.empty()                                  ? ""
                             : point->Prev() && point->Prev()->IsControl() ? " ~"
                                                                           : " ") +
                            Describe(point->Position());
            }
            text += contour->closed ? "z" : "";
        }
        return text;
    }
    std::string Describe(const ObjectPtr& object) const { return Describe(object.get()); }
    std::string Describe(const Bounds& box) const
    {
        return Describe(Point{box.left, box.top}) + " " + Describe(Point{box.right, box.bottom});
    }
    std::string Describe(Point point) const
    {
        const auto rounded = [this](double value) { return std::round(value / unit * 100) / 100 + 0.0; };
        return ToUtf8(Format(L"%g,%g", rounded(point.x), rounded(point.y)));
    }

    // Damaged copies must end in a drawing of some size, or in none. TEST_MUTATIONS asks for more of them.
    template<class Importer>
    void TryDamagedCopies(const std::string& bytes)
    {
        const char* wanted = std::getenv("TEST_MUTATIONS");
        std::mt19937 random(1);
        for (int left = wanted ? std::atoi(wanted) : 40; left > 0; --left) {
            std::string copy = bytes;
            for (int changes = 1 + random() % 3; changes > 0 && !copy.empty(); --changes) {
                size_t at = random() % copy.size();
                for (int tries = 0; tries < 20 && (copy[at] == 0 || copy[at] == '\xEE'); ++tries) // rather what counts
                    at = random() % copy.size();
                switch (random() % 8) {
                case 0: copy.resize(at); break;
                case 1: copy.replace(at, 4, U32(random() % 2 ? 0xFFFFFFFF : 0x7FFFFFFF)); break;
                case 2: copy.insert(at, copy.substr(random() % copy.size(), random() % 64)); break;
                case 3: copy[at] = copy[random() % copy.size()]; break;
                case 4: copy[at] = static_cast<char>(random() % 8); break;
                case 5: copy[at] = static_cast<char>(copy[at] ^ 1 << random() % 8); break;
                default: copy[at] = static_cast<char>(random());
                }
            }
            const ObjectPtr drawing = Import<Importer>(copy);
            EXPECT_TRUE(!drawing || std::isfinite(drawing->GetBounds().Width() + drawing->GetBounds().Height()));
        }
    }

    TemporaryFolder folder;
    double unit = UnitsPerMillimeter;
    ForeignError error{};

private:
    const CVX_FilePath side_files_before_ = GetSideFileFolder();
};
