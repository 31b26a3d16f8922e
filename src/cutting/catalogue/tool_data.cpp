#include "cutting/catalogue/tool_data.h"

std::unique_ptr<CVX_VornCutterSettingsToolData> CVX_VornCutterSettingsToolData::Clone() const
{
    return std::make_unique<CVX_VornCutterSettingsToolData>(*this);
}
