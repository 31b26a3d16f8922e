/*
 * Rebuilds a PDF file from the objects that a PostScript program carries. One pass over the copied
 * text notes where each numbered object begins and which ones are pages. The page tree, the
 * catalog, the cross-reference table and the trailer are then written anew behind them. Offsets
 * count from the start of the new text, so its header has to be there before the search.
 */
#include "formats/pdf/reader/printed_file.h"

#include <algorithm>
#include <charconv>
#include <map>

namespace vxpdf {

namespace {

constexpr auto Nowhere = std::string_view::npos;

// Where the object's number begins, if " 0 obj" stands at `at`
size_t FindNumber(std::string_view text, size_t at)
{
    // The number must begin its line: "\n12 0 obj" gives the place of the 1, while "x12 0 obj" or
    // a missing number gives Nowhere.
    const size_t before = text.substr(0, at).find_last_not_of("0123456789");
    return before != Nowhere && before + 1 < at && (text[before] == '\n' || text[before] == '\r') ? before + 1
                                                                                                  : Nowhere;
}

bool IsPage(std::string_view object)
{
    for (const std::string_view key : {"/Type/Page", "/Type /Page"}) {
        const size_t at = object.find(key);
        if (at != Nowhere && object.substr(at + key.size(), 1) != "s")
            return true;
    }
    return false;
}

} // namespace

std::string TakePdfFromPostscript(std::string_view program)
{
    constexpr std::string_view opening = " 0 obj", end = "endobj";
    const size_t start = program.find("%%BeginResource: file (PDF object");
    if (!program.starts_with("%!PS") || start == Nowhere)
        return {};
    std::string pdf = "%PDF-1.4\n";
    pdf += program.substr(start);
    const std::string_view text = pdf;

    std::map<uint32_t, size_t> places;
    std::string pages;
    size_t count = 0;
    for (size_t at = 0; (at = text.find(opening, at)) != Nowhere;) {
        const size_t number_at = FindNumber(text, at);
        const size_t body = at + opening.size();
        at = text.find(end, body);
        if (at == Nowhere)
            break;
        const std::string_view object = text.substr(body, at - body);
        // The data of a stream may contain "endobj" or " 0 obj" by chance, so the search goes on
        // behind "endstream"; without one it ends here.
        if (object.find("stream") != Nowhere)
            at = std::min(text.find("endstream", body), text.size());
        uint32_t number = 0;
        if (number_at == Nowhere || std::from_chars(&text[number_at], &text[body], number).ec != std::errc())
            continue;
        places[number] = number_at;
        if (IsPage(object)) {
            pages += std::to_string(number) + " 0 R ";
            ++count;
        }
    }
    if (places.empty() || places.rbegin()->first > 10'000'000)
        return {};

    // `text` looks into `pdf`, which may move as it grows, so nothing reads `text` from here on.
    const uint32_t last = places.rbegin()->first;
    const std::string list = std::to_string(last + 1), root = std::to_string(last + 2), size = std::to_string(last + 3);
    places[last + 1] = pdf.size() + 1;
    pdf += "\n" + list + " 0 obj\n<</Type/Pages/Count " + std::to_string(count) + "/Kids[" + pages + "]>>\nendobj\n";
    places[last + 2] = pdf.size();
    pdf += root + " 0 obj\n<</Type/Catalog/Pages " + list + " 0 R>>\nendobj\n";
    const std::string table = std::to_string(pdf.size());
    pdf += "xref\n0 1\n0000000000 65535 f \n";
    // Numbers may have gaps, so each object gets a section of its own. Entries have a fixed
    // length: place 345 becomes "0000000345 00000 n \n", 20 bytes.
    for (const auto& [number, place] : places) {
        const std::string digits = std::to_string(place);
        pdf += std::to_string(number) + " 1\n" + std::string(10 - digits.size(), '0') + digits + " 00000 n \n";
    }
    pdf += "trailer\n<</Size " + size + "/Root " + root + " 0 R>>\nstartxref\n" + table + "\n%%EOF\n";
    return pdf;
}

} // namespace vxpdf
