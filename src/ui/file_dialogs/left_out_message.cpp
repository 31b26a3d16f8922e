#include "ui/file_dialogs/left_out_message.h"

#include "resources/texts.h"
#include "ui/toolkit/message_box.h"

std::wstring DescribeLeftOut(Flags<LeftOut> left_out)
{
    static constexpr std::pair<LeftOut, TextId> names[] = {{LeftOut::Pictures, text::LeftOutPictures},
                                                           {LeftOut::Patterns, text::LeftOutPatterns},
                                                           {LeftOut::Markers, text::LeftOutMarkers},
                                                           {LeftOut::Filters, text::LeftOutFilters},
                                                           {LeftOut::Dimensions, text::LeftOutDimensions},
                                                           {LeftOut::Bodies, text::LeftOutBodies},
                                                           {LeftOut::LineGradients, text::LeftOutLineGradients},
                                                           {LeftOut::Others, text::LeftOutOthers}};
    std::wstring list;
    for (const auto& [kind, name] : names) {
        if (left_out.Has(kind))
            list += (list.empty() ? L"" : L", ") + ProgramText(name);
    }
    std::wstring message = left_out.Has(LeftOut::Texts) ? ProgramText(text::TextsWereLeftOut) : L"";
    if (!list.empty())
        message += (message.empty() ? L"" : L" ") + Format(ProgramText(text::NotImported), list);
    return message;
}

void ShowLeftOut(CVX_Window owner, Flags<LeftOut> left_out)
{
    if (left_out)
        ShowMessageBoxText({owner, MB_ICONINFORMATION}, ProgramText(text::Import), DescribeLeftOut(left_out));
}
