// A PDF file of one page that is being put together. Objects are given as PDF text.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

class CVX_FilePath;
class CVX_Image;

class CVX_PdfExportTarget {
public:
    CVX_PdfExportTarget(double width, double height); // in points
    ~CVX_PdfExportTarget();

    // Returns a reference to it, for the text of other objects.
    std::string AddObject(const std::string& dictionary, std::optional<std::string_view> stream = std::nullopt);
    // Returns the name, with its "/", by which the page and all forms know it.
    std::string AddResource(const char* category, const std::string& object);
    std::string GetResources() const; // a reference

    // Each fills the unit square. They return references; the first an empty one for what is no JPEG file.
    std::string AddJpegXObject(std::string_view file);
    std::string AddImageXObject(const CVX_Image& picture);

    // False when this or any step before failed; an old file is then as it was.
    bool Close(std::string_view content, const CVX_FilePath& file);

    bool has_transparency = false; // which takes version 1.4 in the place of 1.3

private:
    struct Document;
    template<class Step>
    std::string Try(Step step);

    std::unique_ptr<Document> document_;
    int resource_count_ = 0;
    bool failed_ = false;
};
