// All that a project holds, as it is saved, with every digit.
#pragma once

#include "document/project/project.h"
#include "formats/native/point_text.h"
#include "formats/native/vtel_v5.h"

#include <charconv>
#include <functional>
#include <gtest/gtest.h>

struct ExactDescription {
    std::string
        settings;        // of the project and its pages, which few steps change: sizes, guidelines, tiles, the template
    std::string pages;   // all else that they hold
    std::string objects; // on them, whichever are selected
    std::string selection;
};

class ExactDescriber : public CVX_VornVtelV5 {
public:
    static ExactDescription Describe(const CVX_VornProject& project)
    {
        ExactDescriber describer;
        describer.context.save_flags = WriteSnapshot;
        ExactDescription result;
        result.selection = DescribeSelection(project);
        std::map<int32_t, const CVX_VornPage*> pages; // their order is no step
        for (const auto& page : project.Pages())
            pages[page->GetId()] = page.get();
        for (const auto& [id, page] : pages) {
            result.pages += Write([&](CVX_XmlWriter& writer) { describer.WritePage(*page, writer); });
            result.objects += Write([&](CVX_XmlWriter& writer) { describer.WritePageObjects(*page, writer); });
            result.settings += Write([&](CVX_XmlWriter& writer) {
                describer.CVX_VornVtelV5::WriteGuides(*page, writer);
                describer.CVX_VornVtelV5::WriteCanvas(*page, writer);
                describer.CVX_VornVtelV5::WriteTiles(*page, writer);
            });
        }
        const auto size = [](int32_t length) { return std::to_string(length) + ' '; };
        result.settings += size(project.mat_wu) + size(project.mat_hu) + size(project.material_wu) +
                           size(project.material_hu) + size(static_cast<int32_t>(project.mat_orientation)) +
                           size(static_cast<int32_t>(project.mat_units));
        return result;
    }

    static std::string DescribeSelection(const CVX_VornProject& project) // in the order of the choice
    {
        std::string result;
        for (const auto& page : project.Pages()) {
            for (const CVX_VornObject* object : page->selection.Objects())
                result += std::to_string(object->GetId()) + ' ';
            result += page->selection.text_cursor ? "typing\n" : "\n";
        }
        return result;
    }

private:
    static std::string Write(const std::function<void(CVX_XmlWriter&)>& write)
    {
        CVX_XmlWriterMemory writer;
        writer.Open({.exact = true});
        write(writer);
        return std::string(writer.GetDocument());
    }
    void WriteSelection(const CVX_VornPage&, CVX_XmlWriter&) override {}
    void WriteGuides(const CVX_VornPage&, CVX_XmlWriter&) override {}
    void WriteCanvas(const CVX_VornPage&, CVX_XmlWriter&) override {}
    void WriteTiles(const CVX_VornPage&, CVX_XmlWriter&) override {}
    // Each writing draws the numbers anew that lie between the points of documents.
    void WriteObjectLabels(const CVX_VornObject& object, CVX_XmlWriter& writer) override
    {
        std::string labels = Write([&](CVX_XmlWriter& own) { CVX_VornVtelV5::WriteObjectLabels(object, own); });
        labels.erase(labels.find(" expanded=")); // the last one; opening a folder in the list is no edit
        writer.AppendRaw(labels);
    }
    void WritePathList(const CVX_VornObject& object, CVX_XmlWriter& writer) override
    {
        std::string points;
        for (const auto& contour : object.Path().Subpaths()) {
            const std::unique_ptr<CVX_VornSubpath> settled = contour->Clone();
            if (contour->activeNode && contour->activeNode != contour->LastPoint())
                settled->RemoveLastSegment(); // it follows the pen
            AppendPointText(points, *settled, {.plain = true});
        }
        writer.AppendRaw(points).AppendRaw("\n");
    }
};

// Files have colors as the screen shows them, whatever they were chosen by.
inline uint32_t ReadColorAt(const char*& at)
{
    const char *end = std::strchr(at, '"'), *next = std::strchr(at, ';');
    double values[4] = {};
    for (int i = 0; i < 4 && next < end; ++i)
        next = std::from_chars(next + 1, end, values[i]).ptr;
    CVX_VornColor color;
    if (*at == 'c')
        color.SetCmyk(values[0], values[1], values[2], values[3]);
    else
        color.SetRgb(values[0], values[1], values[2]);
    at = end;
    return color.ToColorRef();
}

// Where they stop to be the same but for the last digits of numbers, and the names of pictures' files
inline std::pair<const char*, const char*> FindDifference(const std::string& found, const std::string& wanted)
{
    const char *a = found.c_str(), *b = wanted.c_str();
    const auto skip_file = [](const char*& at) {
        for (const char* name : {"img_src", "img_data_id", "thumb_src"}) {
            if (std::strncmp(at, name, std::strlen(name)) == 0)
                at = std::strchr(std::strchr(at, '"') + 1, '"');
        }
    };
    const auto is_color = [](const char* at) {
        return std::strncmp(at, "rgb;", 4) == 0 || std::strncmp(at, "rgb-", 4) == 0 ||
               std::strncmp(at, "cmyk;", 5) == 0;
    };
    double largest = 0; // number of the element: files round it, and places that follow from it
    while (*a && *b) {
        if (*a == '<')
            largest = 0;
        if (is_color(a) && is_color(b)) {
            const char *end_a = a, *end_b = b;
            if (ReadColorAt(end_a) != ReadColorAt(end_b))
                break;
            a = end_a;
            b = end_b;
        }
        if (*a == 'i' || *a == 't') {
            skip_file(a);
            skip_file(b);
        }
        if (std::isdigit(*a) || *a == '-') {
            double x = 0, y = 0; // by from_chars, whatever the language makes of a point
            const char* end_a = std::from_chars(a, found.c_str() + found.size(), x).ptr;
            const char* end_b = std::from_chars(b, wanted.c_str() + wanted.size(), y).ptr;
            largest = std::max(largest, std::abs(x));
            if (end_a > a && end_b > b && std::abs(x - y) <= 0.002 + 1e-5 * std::abs(x) + 5e-6 * largest) {
                a = end_a;
                b = end_b;
                continue;
            }
        }
        if (*a != *b)
            break;
        ++a;
        ++b;
    }
    return {a, b};
}

inline testing::AssertionResult AreAlike(const std::string& found, const std::string& wanted)
{
    const auto [a, b] = FindDifference(found, wanted);
    if (!*a && !*b)
        return testing::AssertionSuccess();
    const auto around = [](const std::string& text, const char* at) {
        const size_t place = at - text.c_str(), from = std::max<size_t>(place, 100) - 100;
        return text.substr(from, 300);
    };
    return testing::AssertionFailure() << '\n' << around(found, a) << "\n--- instead of ---\n" << around(wanted, b);
}

// Shows the first lines that differ.
inline testing::AssertionResult AreSame(const std::string& found, const std::string& wanted)
{
    if (found == wanted)
        return testing::AssertionSuccess();
    const auto [a, b] = std::ranges::mismatch(found, wanted);
    const auto around = [](const std::string& text, size_t at) {
        const size_t line = at == 0 ? 0 : text.rfind('\n', at - 1) + 1; // npos + 1 is 0
        const size_t from = std::max(line, at > 200 ? at - 200 : 0);
        return text.substr(from, at - from + 200);
    };
    return testing::AssertionFailure() << '\n'
                                       << around(found, a - found.begin()) << "\n--- instead of ---\n"
                                       << around(wanted, b - wanted.begin());
}
