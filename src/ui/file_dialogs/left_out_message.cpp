/*
 * Turns the flags of an import and the names of absent fonts into one line of text, and shows it
 * in a message box unless it is empty. The kinds in the table share one sentence as a list, while
 * left out texts, looks and scale each add a sentence of their own.
 */
#include "ui/file_dialogs/left_out_message.h"

#include "resources/strings/importing.h"
#include "ui/toolkit/message_box.h"

std::wstring DescribeLeftOut(Flags<LeftOut> left_out, const FontNames& missing_fonts)
{
    // The order here is the order in which the kinds are listed in the sentence.
    static constexpr std::pair<LeftOut, TextId> names[] = {{LeftOut::Pictures, text::LeftOutPictures},
                                                           {LeftOut::Patterns, text::LeftOutPatterns},
                                                           {LeftOut::Markers, text::LeftOutMarkers},
                                                           {LeftOut::Filters, text::LeftOutFilters},
                                                           {LeftOut::Dimensions, text::LeftOutDimensions},
                                                           {LeftOut::Bodies, text::LeftOutBodies},
                                                           {LeftOut::LineGradients, text::LeftOutLineGradients},
                                                           {LeftOut::Others, text::LeftOutOthers}};
    // The separator goes in only when something is there already: "A" and then "B" with ", " give
    // "A, B", and a single entry stays bare. Sentences are joined in the same way with a space.
    const auto add = [](std::wstring& list, const wchar_t* separator, const std::wstring& entry) {
        list += (list.empty() ? L"" : separator) + entry;
    };
    std::wstring kinds, fonts, message;
    for (const auto& [kind, name] : names) {
        if (left_out.Has(kind))
            add(kinds, L", ", ProgramText(name));
    }
    // The set hands over each font once and in sorted order.
    for (const std::wstring& font : missing_fonts)
        add(fonts, L", ", font);
    if (left_out.Has(LeftOut::Texts))
        add(message, L" ", ProgramText(text::TextsWereLeftOut));
    if (!kinds.empty())
        add(message, L" ", Format(ProgramText(text::NotImported), kinds));
    if (!fonts.empty())
        add(message, L" ", Format(ProgramText(text::FontsWereReplaced), fonts));
    if (left_out.Has(LeftOut::Looks))
        add(message, L" ", ProgramText(text::ShapesWithoutColorAreHidden));
    if (left_out.Has(LeftOut::Scale))
        add(message, L" ", ProgramText(text::DrawingWasFitted));
    return message;
}

void ShowLeftOut(CVX_Window owner, Flags<LeftOut> left_out, const FontNames& missing_fonts)
{
    const std::wstring message = DescribeLeftOut(left_out, missing_fonts);
    if (!message.empty())
        ShowMessageBoxText({owner, MB_ICONINFORMATION}, ProgramText(text::Import), message);
}
