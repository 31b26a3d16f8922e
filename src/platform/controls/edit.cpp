#include "platform/controls/field.h"
void RegisterEdit() {}
