#include "cutting/jobs/joined_letters.h"

#include "cutting/jobs/cut_object_set.h"
#include "geometry/plane.h"

#include <map>

namespace {

struct Letter {
    CVX_VornObject* object;
    Bounds bounds;
    std::vector<std::vector<Point>> outlines; // when they are first needed
};

bool MayJoin(const CVX_VornObject& object)
{
    const auto is_closed = [](const auto& contour) { return contour->closed; };
    return object.GetType() == CVX_VornObjectType::Glyph && object.GetParent() && object.HasFill() &&
           std::ranges::all_of(object.GetEffectivePath().Subpaths(), is_closed);
}

bool LookAlike(const CVX_VornObject& a, const CVX_VornObject& b)
{
    const auto fill_type = &CVX_VornObject::GetFillType;
    const auto color = &CVX_VornObject::GetFillColor;
    return ValueOf(a, fill_type) == ValueOf(b, fill_type) && ValueOf(a, color).Equals(ValueOf(b, color)) &&
           CutDrawTypeOf(a) == CutDrawTypeOf(b) && ToolOf(a) == ToolOf(b);
}

void NeedOutlines(Letter& letter)
{
    constexpr double pieces_in_unit = 4; // for letters of some millimeters
    if (!letter.outlines.empty())
        return;
    for (const auto& contour : letter.object->GetEffectivePath().Subpaths())
        contour->FlattenByLength(letter.outlines.emplace_back(), 5, pieces_in_unit);
}

bool OutlinesCross(Letter& a, Letter& b)
{
    NeedOutlines(a);
    NeedOutlines(b);
    for (const std::vector<Point>& first : a.outlines) {
        for (const std::vector<Point>& second : b.outlines) {
            for (size_t i = 1; i < first.size(); ++i) {
                const Bounds box = Bounds::Of(first[i - 1], first[i]);
                for (size_t k = 1; k < second.size(); ++k) {
                    if (box.Overlaps(Bounds::Of(second[k - 1], second[k])) &&
                        IntersectSegments(first[i - 1], first[i], second[k - 1], second[k]) ==
                            SegmentCrossing::Crossing)
                        return true;
                }
            }
        }
    }
    return false;
}

} // namespace

std::vector<ObjectLinks> FindJoinedLetters(const ObjectLinks& objects)
{
    std::map<const CVX_VornObject*, std::vector<std::vector<Letter>>> words_of; // each text
    for (CVX_VornObject* object : objects) {
        if (!MayJoin(*object))
            continue;
        std::vector<Letter> word = {{object, object->GetBounds(), {}}};
        std::vector<std::vector<Letter>>& words = words_of[object->GetParent()];
        std::erase_if(words, [&](std::vector<Letter>& other) {
            const bool joins = std::ranges::any_of(other, [&](Letter& letter) {
                return letter.bounds.Overlaps(word.back().bounds) && LookAlike(*letter.object, *object) &&
                       OutlinesCross(letter, word.back());
            });
            if (joins)
                word.insert(word.begin(), std::move_iterator(other.begin()), std::move_iterator(other.end()));
            return joins;
        });
        words.push_back(std::move(word));
    }

    std::vector<ObjectLinks> joined;
    for (const auto& [text, words] : words_of) {
        for (const std::vector<Letter>& word : words) {
            if (word.size() > 1)
                std::ranges::transform(word, std::back_inserter(joined.emplace_back()), &Letter::object);
        }
    }
    return joined;
}
