// Photographs stand in documents as attributes with megabytes of Base64, which the XML library would search and move
// many times. They pass it by: it gets a short mark in the place of each.
#pragma once

#include <memory_resource>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class LongValues {
public:
    explicit LongValues(std::pmr::memory_resource& room) : room_(room) {} // in which the values stay

    std::string Shorten(std::string_view text);                  // the next part of a document, as the library gets it
    std::string End();                                           // what was still kept back
    std::optional<std::string_view> Find(std::string_view mark); // followed by a NUL
    bool HasLost() const { return made_ > found_; }              // a mark stands in something else than an attribute

private:
    size_t FindStart(std::string_view text) const;
    std::string MakeMark();

    std::pmr::memory_resource& room_;
    std::vector<std::string_view> values_;
    std::string marks_start_; // as no document has it
    size_t made_ = 0, found_ = 0;
    bool in_value_ = false;
    std::string value_; // so far
    char last_ = 0;     // character of the part before
};
