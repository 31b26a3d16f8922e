#include "document/objects/object_extras.h"

#include "cutting/catalogue/material_preset.h"
#include "cutting/catalogue/tool_data.h"
#include "document/effects/dash.h"
#include "document/effects/pierce.h"
#include "document/effects/rhinestone.h"
#include "document/objects/group_path.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "document/style/pen.h"
#include "imaging/graphics_context.h"

ObjectExtras::ObjectExtras() = default;
ObjectExtras::~ObjectExtras() = default;
ObjectEffects::ObjectEffects() = default;
ObjectEffects::~ObjectEffects() = default;
ObjectEffects& ObjectEffects::operator=(ObjectEffects&&) = default;
