// The objects and streams of a PDF file. Only here does the reader meet PoDoFo and its exceptions, which have no base.
#pragma once

#include "geometry/matrix.h"

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

class CVX_FilePath;

namespace PoDoFo {
class PdfObject;
class PdfVecObjects;
} // namespace PoDoFo

namespace vxpdf {

// Forms, masks, tiles, color spaces and functions may hold their like, and in a bad file themselves.
inline constexpr int DeepestNesting = 24;

// An object of a document that is open, with references followed. What is missing, damaged or of another kind than is
// asked for answers with nothing.
class Value {
public:
    Value() = default;
    Value(const PoDoFo::PdfVecObjects* objects, const PoDoFo::PdfObject* object);

    explicit operator bool() const { return object_; }
    const void* Identity() const { return object_; }

    std::optional<double> Number() const;
    int Integer(int otherwise = 0) const;
    bool IsTrue() const;
    std::string Name() const;
    std::string String() const;

    bool IsArray() const;
    size_t Size() const;
    Value At(size_t index) const;
    std::vector<double> Numbers() const; // 0 for what is no number
    CVX_Matrix3x3 Matrix() const;        // the identity unless there are six

    bool IsDictionary() const;
    Value operator[](const std::string& key) const;

    std::optional<std::string> Stream() const; // its filters undone; of a damaged one what lies before the fault
    std::string RawStream() const;

private:
    const PoDoFo::PdfVecObjects* objects_ = nullptr;
    const PoDoFo::PdfObject* object_ = nullptr;
};

struct InlinePicture;

struct Page {
    Value contents;
    Value resources, media_box, crop_box, rotation; // perhaps inherited
};

class Document {
public:
    explicit Document(const CVX_FilePath& file);
    ~Document();

    // One that stands in the content, with its short names written out. It lasts as long as the document.
    Value AddPicture(const InlinePicture& picture);

    bool IsHidden(const Value& layer) const; // or what is shown with several of them

    std::vector<Page> pages; // none when the file can't be read
    bool is_locked = false;  // since it asks for a password, or has a cipher that isn't known

private:
    struct Parsed;
    std::unique_ptr<Parsed> parsed_;
    std::set<const void*> hidden_layers_;
};

} // namespace vxpdf
