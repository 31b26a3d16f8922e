// Selections draw their objects, which can't draw themselves yet. Goes when src/document/object_drawing.cpp comes.
#include "document/object.h"

void CVX_VornObject::Draw(CVX_GraphicsContext&, unsigned, const CVX_VornColor*, const CVX_VornColor*) {}
