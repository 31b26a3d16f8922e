// A text laid out in lines: where each character stands, and which one stands where.
#pragma once

#include "platform/drawing/drawing.h"

#include <memory>
#include <string>
#include <vector>

class TextFlow {
public:
    enum class Alignment { Start, Center, End }; // the start is right in a text that runs to the left

    struct Settings {
        HFONT font = nullptr;
        int width = 0;      // of the room: lines are aligned in it
        bool wraps = false; // lines end there
        bool one_line = true;
        Alignment alignment = Alignment::Start;
        friend bool operator==(const Settings&, const Settings&) = default;
    };

    // Paragraphs that stayed the same are not laid out again.
    void Set(const std::wstring& text, const Settings& settings);

    SIZE Size() const { return size_; }
    int LineCount() const;

    // Positions stand before the character of that index. Points count from the top left corner of the text.
    RECT CaretAt(int position) const;
    int PositionAt(POINT point) const;
    int LineOf(int position) const;
    int StartOfLine(int line) const;
    int EndOfLine(int line) const;

    // Where a key takes the caret
    int Step(int position, int direction) const;     // by one letter as it is seen; +1: right
    int Next(int position, int direction) const;     // by one letter of the text, however many characters it has
    int NextWord(int position, int direction) const; // to the start of a word
    int Below(int position, int lines, int x) const; // at about `x`
    void WordAt(int position, int& from, int& to) const;

    struct Marks {
        int selected_from = 0, selected_to = 0;
        COLORREF selection = 0;
        int underlined_from = 0, underlined_to = 0;
    };
    void Draw(HDC dc, POINT corner, const RECT& dirty, const Marks& marks) const;

private:
    struct Paragraph {
        std::wstring text;
        std::shared_ptr<PangoLayout> layout;
        int start = 0; // in the whole text
        int top = 0, height = 0;
        int left = 0; // of a line that has no width of its own
        int first_line = 0, lines = 1;
    };
    void LayOut(Paragraph& paragraph) const;
    const Paragraph& ParagraphOf(int position) const;
    const Paragraph& ParagraphAt(int y) const;
    const Paragraph& ParagraphOfLine(int line) const;
    void FillRange(HDC dc, const Paragraph& paragraph, POINT corner, int from, int to, COLORREF color,
                   int line_height) const;

    std::vector<Paragraph> paragraphs_{1};
    std::wstring text_;
    Settings settings_;
    SIZE size_;
};
