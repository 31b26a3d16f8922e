// Small pictures that show what a file of the library holds.
#pragma once

#include <memory>

class CVX_Image;
class CVX_VornFont;
class CVX_VornObject;

std::unique_ptr<CVX_Image> RenderObjectImage(CVX_VornObject& object);  // 240 x 240, on white; null without memory
std::unique_ptr<CVX_Image> RenderFontSample(const CVX_VornFont& font); // some letters in a row, black on white
