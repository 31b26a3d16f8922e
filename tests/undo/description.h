// All that a document holds, in the words in which it is saved. Points, gradients and shadows stand where they are
// seen, in the place of the matrices that lead there: groups hand those down at any time.
#pragma once

#include "document/objects/group_path.h"
#include "document/project/project.h"
#include "document/style/gradient.h"
#include "document/text/text.h"
#include "formats/native/vtel_v5.h"
#include "foundation/xml/attributes.h"

#include <charconv>
#include <gtest/gtest.h>

// Holds a document as plain text, so that two states can be compared and a failure can show what
// differs.
struct Description {
    std::string text;

    // The same but for what rounding does when a matrix goes into points and comes back out
    friend bool operator==(const Description& a, const Description& b) { return a.FindDifference(b) == a.text.npos; }
    // GoogleTest finds this through the argument's type and uses it to print a description in its
    // failure messages.
    friend void PrintTo(const Description& description, std::ostream* stream) { *stream << description.text; }

    // Walks through both texts at once and returns the position in this one where they part. Two
    // numbers are compared by value and skipped whole, other characters one by one. The positions
    // may drift apart, since the same number can be written with different lengths.
    size_t FindDifference(const Description& other) const // npos: none
    {
        const std::string &a = text, &b = other.text;
        size_t i = 0, j = 0;
        while (i < a.size() && j < b.size()) {
            double x = 0, y = 0;
            const auto first = std::from_chars(&a[i], a.data() + a.size(), x);
            const auto second = std::from_chars(&b[j], b.data() + b.size(), y);
            // from_chars also reads words such as "inf" and "nan" as numbers, so anything that
            // starts with a letter is compared as characters.
            if (first.ec == std::errc() && second.ec == std::errc() && !std::isalpha(a[i])) {
                // The tolerance grows with the number: about 1e-6 near 0 and about 1e-3 at 1000.
                // So 1 and 1.0000001 count as equal, since 1e-7 is below 2e-6.
                if (std::abs(x - y) > 1e-6 * (1 + std::abs(x)))
                    return i;
                i = first.ptr - a.data();
                j = second.ptr - b.data();
            } else if (a[i] == b[j]) {
                ++i, ++j;
            } else {
                return i;
            }
        }
        // One text may be the beginning of the other. They are equal only if both ended together;
        // otherwise the place where this one stopped is returned.
        return i == a.size() && j == b.size() ? a.npos : i;
    }
};

// Shows the place where they differ, with what lies around it.
inline testing::AssertionResult AreEqual(const Description& found, const Description& wanted)
{
    const size_t at = found.FindDifference(wanted);
    if (at == std::string::npos)
        return testing::AssertionSuccess();
    const auto around = [&](const std::string& text) {
        // The position belongs to the found text and may lie beyond the end of the wanted one,
        // hence the limit. If no line break comes before it, npos + 1 wraps to 0, the start of the
        // text.
        const size_t line = text.rfind('\n', std::min(at, text.size()) - 1) + 1;
        // Starts 300 characters before the line and ends 400 behind the difference. Raising the
        // line to at least 300 first keeps the unsigned subtraction from wrapping: 120 gives 0,
        // and 1000 gives 700.
        return text.substr(std::max<size_t>(line, 300) - 300, at - line + 700);
    };
    return testing::AssertionFailure() << "at " << at << "\n"
                                       << around(found.text) << "\n--- instead of ---\n"
                                       << around(wanted.text);
}

// Builds on the writer of the native format, so what that writes enters the description unless an
// override here replaces it or Describe drops its lines. A new part of the format that is no undo
// step needs an override, or states that count as equal will differ.
class DocumentDescriber : public CVX_VornVtelV5 {
public:
    static Description Describe(const CVX_VornProject& project)
    {
        DocumentDescriber describer;
        describer.context.save_flags = WriteSnapshot;
        CVX_XmlWriterMemory writer;
        writer.Open({.exact = true});
        for (const auto& page : project.Pages())
            describer.WritePage(*page, writer);
        Description description;
        std::string_view document = writer.GetDocument();
        bool in_box = false; // of a letter, for older programs
        // Goes through the output line by line. The view points into the writer's buffer, so the
        // writer must outlive the loop; the lines that are kept are copied.
        for (size_t end; !document.empty(); document.remove_prefix(end)) {
            // The length of the line with its line break. Without a break, find returns npos and
            // the minimum leaves the rest of the text.
            end = std::min(document.find('\n'), document.size() - 1) + 1;
            const std::string_view line = document.substr(0, end);
            // Set before the test and cleared after it, so the opening and the closing line of a
            // box are dropped along with what lies between.
            in_box |= line.starts_with("<hilite_box");
            if (!in_box && !line.starts_with("<transform"))
                description.text += line;
            in_box &= !line.starts_with("</hilite_box>");
        }
        return description;
    }

private:
    // No steps: the selection, guidelines and tiles
    void WriteSelection(const CVX_VornPage&, CVX_XmlWriter&) override {}
    void WriteGuides(const CVX_VornPage&, CVX_XmlWriter&) override {}
    void WriteTiles(const CVX_VornPage&, CVX_XmlWriter&) override {}
    void WriteObjectAttributes(const CVX_VornObject& object, CVX_XmlWriter& writer) override
    {
        CVX_XmlWriterMemory attributes;
        attributes.Open({.exact = true});
        // Calls the base class by name into a separate buffer, where attributes can be cut out
        // before the text goes to the real writer.
        CVX_VornVtelV5::WriteObjectAttributes(object, attributes);
        std::string text(attributes.GetDocument());
        // The selection, and a size that is measured in the original points
        for (const char* name : {" selected=", " shadow_size="}) {
            // Removes the name, both quotes and the value between them. For ` selected="1"` the
            // quotes are at 10 and 12, so 13 characters go. The leading space in the names keeps
            // longer names with the same ending from matching.
            if (const size_t at = text.find(name); at != text.npos)
                text.erase(at, text.find('"', text.find('"', at) + 1) + 1 - at);
        }
        writer.AppendRaw(text);
    }
    void WriteGroupPath(const CVX_VornObjectGroupPath& group, CVX_XmlWriter& writer) override
    {
        WriteObjectAttributes(group, writer); // its letters show where it starts
        WriteChildren(group, writer);
    }
    void WritePathList(const CVX_VornObject& object, CVX_XmlWriter& writer) override
    {
        WritePoints(object.Path(), writer);
        // The points of the shadow stand in for the size that was cut from the attributes, so a
        // changed shadow still shows.
        if (const CVX_VornObject* shadow = object.GetShadowObject())
            WritePoints(shadow->Path(), writer.AppendRaw("shadow\n"));
        if (const CVX_VornObject* generated = object.GetGeneratedChild())
            writer.AppendRaw("generated ").AppendInt(static_cast<int>(generated->GetType())).AppendRaw("\n");
    }
    void WriteGradientFill(const CVX_VornObject& object, CVX_XmlWriter& writer) override
    {
        const CVX_VornGradient* gradient = nullptr;
        // A container writes no gradient here, as the objects inside it write their own.
        if (!object.IsContainer())
            object.GetGradient(gradient);
        // The pointer stays null for containers and for objects without a gradient, and then
        // nothing is written.
        if (!gradient)
            return;
        writer.AppendRaw("gradient ").AppendInt(static_cast<int>(gradient->kind));
        Write(gradient->displayed.start, writer);
        Write(gradient->displayed.end, writer);
        for (const GradientStop& stop : gradient->stops) {
            writer.AppendRaw(" ").AppendDouble(stop.offset).AppendRaw(" ").AppendDouble(stop.opacity).AppendRaw(" ");
            writer.WriteColor(stop.color);
        }
        writer.AppendRaw("\n");
    }

    static void WritePoints(const CVX_VornPathList& path, CVX_XmlWriter& writer)
    {
        for (const auto& contour : path.Subpaths()) {
            for (const CVX_VornPathPoint* point : contour->Points()) {
                // Control points and nodes get different letters, so a point that changes its kind
                // differs even if it stays in place.
                writer.AppendRaw(point->IsControl() ? " c" : " n").AppendInt(static_cast<int>(point->nodeMode));
                Write(point->Position(), writer);
            }
            // The ending tells closed contours from open ones that have the same points.
            writer.AppendRaw(contour->closed ? " Z\n" : " ;\n");
        }
    }
    static void Write(Point point, CVX_XmlWriter& writer)
    {
        // The space and the comma keep neighboring numbers apart, so FindDifference reads each as
        // a value of its own and applies its tolerance.
        writer.AppendRaw(" ").AppendDouble(point.x).AppendRaw(",").AppendDouble(point.y);
    }
};
