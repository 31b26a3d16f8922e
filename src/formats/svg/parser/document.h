// An SVG text as a tree of elements.
#pragma once

#include "formats/svg/parser/element.h"

#include <deque>
#include <unordered_map>

namespace vxsvgparser {

// Deeper elements are left out. The program's own documents hold twice this depth, which clipping groups may need.
inline constexpr int DeepestElement = 200;

// What a drawing may ask of the memory, counted in numbers of path data; about 30 bytes each in the end.
inline constexpr size_t LargestLoad = 30'000'000;
inline constexpr size_t ElementLoad = 50;
inline constexpr size_t LetterLoad = 200; // of its outline
size_t GetLoad(const CVX_SvgPathData& path);

class CVX_SvgDocument {
public:
    // A text that is cut off or malformed gives the elements before the fault; one beyond LargestLoad gives none.
    explicit CVX_SvgDocument(std::string_view text);
    CVX_SvgDocument(const CVX_SvgDocument&) = delete;
    CVX_SvgDocument& operator=(const CVX_SvgDocument&) = delete;

    const CVX_SvgElement* GetRoot() const { return root_; }

private:
    class Builder;

    std::deque<CVX_SvgElement> elements_;
    std::unordered_map<std::string, const CVX_SvgElement*> ids_; // the first of each id; null when there is none
    const CVX_SvgElement* root_ = nullptr;
};

} // namespace vxsvgparser
