// Splits a content stream into operators and their operands.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vxpdf {

struct Operand {
    enum Kind : char { Number = 'n', Name = '/', String = '(', HexString = '<', Array = '[', Other = '?' };

    Kind kind = Other;
    double number = 0;
    std::string bytes = {};             // of a name or a string, with escapes undone; the digits of a hex string
    std::vector<Operand> elements = {}; // of an array, and of the arrays in it
};

// One that stands in the content: what lies between BI and ID, and between ID and EI
struct InlinePicture {
    std::string_view entries, data;
};

class ContentScanner {
public:
    explicit ContentScanner(std::string_view content) : rest_(content) {}

    // The next operator and the last operands before it; empty at the end.
    std::string_view Next(std::vector<Operand>& operands);
    const InlinePicture& GetPicture() const { return picture_; } // after ID

private:
    void SkipBlanks();
    std::string_view TakeWord();
    Operand TakeDelimited();
    std::string TakeName();
    std::string TakeString();
    void TakeEscape(std::string& bytes);
    std::string TakeHexDigits();
    void TakePictureData();
    char Take();

    std::string_view rest_;
    InlinePicture picture_;
};

} // namespace vxpdf
