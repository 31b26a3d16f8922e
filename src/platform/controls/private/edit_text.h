// The text of an edit box with its selection, and how to take changes back.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class EditText {
public:
    const std::wstring& Get() const { return text_; }
    int Length() const { return static_cast<int>(text_.size()); }
    void Set(std::wstring text); // a new start: nothing to undo

    // The selection goes from the anchor to the caret, in either direction.
    int Anchor() const { return anchor_; }
    int Caret() const { return caret_; }
    int From() const { return anchor_ < caret_ ? anchor_ : caret_; }
    int To() const { return anchor_ < caret_ ? caret_ : anchor_; }
    bool HasSelection() const { return anchor_ != caret_; }
    std::wstring Selected() const { return text_.substr(From(), To() - From()); }
    void Select(int anchor, int caret);

    // Puts a text in place of the selection, the caret behind it. What is typed or deleted in a row is one step.
    enum class Kind { Typing, Deleting, Other };
    void Replace(std::wstring_view text, Kind kind);
    void Erase(int from, int to);

    bool CanUndo() const { return done_ > 0; }
    bool CanRedo() const { return done_ < steps_.size(); }
    void Undo();
    void Redo();

private:
    struct Step {
        int at;
        std::wstring removed, inserted;
        int anchor, caret; // before it
        Kind kind;
    };
    void Do(int from, int to, std::wstring_view text, Kind kind);
    bool Join(const Step& step); // with the last one
    void ForgetSteps();

    std::wstring text_;
    int anchor_ = 0, caret_ = 0;
    std::vector<Step> steps_;
    size_t done_ = 0; // of them; the rest was undone
    bool joinable_ = false;
};
