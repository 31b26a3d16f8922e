// Drop lists that show what a model offers.
#pragma once

#include "cutting/catalogue/cutter_settings.h"
#include "platform/system/resource.h"
#include "ui/toolkit/controls/drop_list.h"

inline TextList LoadTexts(std::initializer_list<TextId> string_ids)
{
    TextList texts;
    for (const TextId id : string_ids)
        texts.push_back(ProgramText(id));
    return texts;
}

// A list that has these entries already is left alone: the user may be choosing from it.
inline void FillList(CVX_ControlDropList& list, const TextList& texts)
{
    bool same = list.GetCount() == std::ssize(texts);
    for (int index = 0; same && index < std::ssize(texts); ++index)
        same = list.GetString(index) == texts[index];
    if (same)
        return;
    list.Clear();
    for (const std::wstring& text : texts)
        list.AddString(text);
}
