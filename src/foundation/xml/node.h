// The text of an XML element or attribute, read as the value that it stands for. Valid as long as the reader.
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct CVX_VornColor;
class CVX_WideBuffer;
class CVX_XmlElement;
struct _xmlNode;

class CVX_XmlNode {
public:
    CVX_XmlNode() = default; // for CVX_XmlElement::GetAttribute
    explicit CVX_XmlNode(const CVX_XmlElement& element);

    // False without a text. The text of an element leaves out that of the elements in it; where there is none, the
    // answer is true and `out` keeps what it had.
    bool GetText(CVX_WideBuffer& out) const;
    std::wstring GetTextString() const;
    std::string_view GetUtf8() const { return text_; } // of an attribute

    // Numbers are read up to the first character that belongs to none; no digits at all are 0.
    int GetInt(int fallback = 0) const; // "0x" leads in hexadecimal digits, "0" octal ones
    unsigned GetUInt() const;
    double GetDouble(double fallback = 0) const; // also the fallback for a number that is not finite
    bool GetBool() const;                        // "true" in any case of letters

    // False when numbers are missing. A text of another kind changes nothing.
    bool GetColor(CVX_VornColor& color) const;
    std::optional<std::string> GetBase64Data() const;

private:
    friend class CVX_XmlElement;
    std::optional<std::string_view> Read(std::string& joined) const; // `joined` is room for a text of several pieces

    const _xmlNode* element_ = nullptr;
    std::string_view text_; // of an attribute, in UTF-8
};
