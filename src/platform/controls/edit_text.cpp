#include "platform/controls/private/edit_text.h"

#include <algorithm>
#include <cwctype>

void EditText::Set(std::wstring text)
{
    text_ = std::move(text);
    anchor_ = caret_ = 0;
    ForgetSteps();
}

void EditText::Select(int anchor, int caret)
{
    anchor = std::clamp(anchor, 0, Length());
    caret = std::clamp(caret, 0, Length());
    if (anchor == anchor_ && caret == caret_)
        return;
    anchor_ = anchor;
    caret_ = caret;
    joinable_ = false;
}

void EditText::Replace(std::wstring_view text, Kind kind)
{
    Do(From(), To(), text, kind);
}

void EditText::Erase(int from, int to)
{
    Do(std::clamp(from, 0, Length()), std::clamp(to, 0, Length()), {}, Kind::Deleting);
}

void EditText::Do(int from, int to, std::wstring_view text, Kind kind)
{
    if (text.empty() && from >= to)
        return;
    Step step{from, text_.substr(from, to - from), std::wstring(text), anchor_, caret_, kind};
    text_.replace(step.at, step.removed.size(), text);
    anchor_ = caret_ = step.at + static_cast<int>(text.size());
    steps_.resize(done_);
    if (!Join(step)) {
        steps_.push_back(std::move(step));
        ++done_;
    }
    joinable_ = kind != Kind::Other;
}

bool EditText::Join(const Step& step)
{
    if (!joinable_ || steps_.empty() || steps_.back().kind != step.kind)
        return false;
    Step& last = steps_.back();
    if (step.kind == Kind::Typing) {
        const int end = last.at + static_cast<int>(last.inserted.size());
        const bool new_word = !last.inserted.empty() && std::iswspace(last.inserted.back()) && !step.inserted.empty() &&
                              !std::iswspace(step.inserted.front());
        if (!step.removed.empty() || step.at != end || new_word)
            return false;
        last.inserted += step.inserted;
        return true;
    }
    if (step.at + static_cast<int>(step.removed.size()) == last.at) { // backwards
        last.removed = step.removed + last.removed;
        last.at = step.at;
        return true;
    }
    if (step.at != last.at)
        return false;
    last.removed += step.removed;
    return true;
}

void EditText::Undo()
{
    if (!CanUndo())
        return;
    const Step& step = steps_[--done_];
    text_.replace(step.at, step.inserted.size(), step.removed);
    anchor_ = step.anchor;
    caret_ = step.caret;
    joinable_ = false;
}

void EditText::Redo()
{
    if (!CanRedo())
        return;
    const Step& step = steps_[done_++];
    text_.replace(step.at, step.removed.size(), step.inserted);
    anchor_ = caret_ = step.at + static_cast<int>(step.inserted.size());
    joinable_ = false;
}

void EditText::ForgetSteps()
{
    steps_.clear();
    done_ = 0;
    joinable_ = false;
}
