// The cutting mat under the design, its guide lines and its rulers. Only what lies in the context's clip is drawn, so
// the size of the mat and the zoom cost nothing.
#pragma once

#include "ui/canvas/mat_view.h"

#include <string_view>

class CVX_GraphicsContext;
class CVX_VornObject;
class CVX_VornPage;
class CVX_VornProject;

enum class MatMarks { AsPreferred, None }; // grid and circles

// In pixels
void DrawStandardMat(CVX_GraphicsContext& context, const MatView& view, const CVX_VornProject& project, MatMarks marks);
void DrawGuidelines(CVX_GraphicsContext& context, const MatView& view, const CVX_VornPage& page);
void DrawCutDrawLegend(CVX_GraphicsContext& context, SIZE client);

enum class Ruler { Top, Left };
void DrawRulerBand(CVX_GraphicsContext& context, Ruler ruler, const MatView& view, const CVX_VornProject& project);

// In internal units
void DrawPageTemplates(CVX_GraphicsContext& context, const CVX_VornPage& page);
void DrawPrintMargins(CVX_GraphicsContext& context, const CVX_VornProject& project, std::wstring_view printer_name);

enum class ObjectChoice { All, Unselected };
void DrawObjectTree(CVX_GraphicsContext& context, CVX_VornObject& object, ObjectChoice choice,
                    const CVX_VornObject* left_out = nullptr);
