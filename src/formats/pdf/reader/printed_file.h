#pragma once

#include <string>
#include <string_view>

namespace vxpdf {

// Some programs write PostScript as the objects of a PDF file, behind a program that reads those. Gives the PDF file,
// or nothing where it is something else.
std::string TakePdfFromPostscript(std::string_view program);

} // namespace vxpdf
