#include "document/object_extras.h"

#include "cutting/catalogue/material_preset.h"
#include "cutting/catalogue/tool_data.h"
#include "document/dash.h"
#include "document/gradient.h"
#include "document/group_path.h"
#include "document/pattern_fill.h"
#include "document/pen.h"
#include "document/pierce.h"
#include "document/rhinestone.h"
#include "imaging/graphics_context.h"

ObjectExtras::ObjectExtras() = default;
ObjectExtras::~ObjectExtras() = default;
ObjectEffects::ObjectEffects() = default;
ObjectEffects::~ObjectEffects() = default;
ObjectEffects& ObjectEffects::operator=(ObjectEffects&&) = default;
