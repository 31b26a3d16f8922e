// Importers build their objects on workers, while the user's go on living. Best run under the thread sanitizer.
#include "document/design_page.h"
#include "document/project/data_list.h"
#include "document/style/line_style.h"
#include "document/style/pen.h"
#include "document/text/typing.h"

#include <set>
#include <thread>

namespace {

// The ids of what was made
std::vector<int32_t> BuildAndDelete(int seed)
{
    // Takes the ids of the shapes alone, 20 rounds of 50, so one call gives 1000. The groups,
    // texts and clones are not in it.
    std::vector<int32_t> ids;
    for (int round = 0; round < 20; ++round) {
        CVX_VornObjectGroup group;
        // Declared after the group, so at the end of a round the selection is destroyed first and
        // the group with its shapes after it.
        CVX_VornSelection observer;
        for (int i = 0; i < 50; ++i) {
            auto& shape = Add(group, MakeRectangle(i, 0, 1, 1));
            shape.SetFillColor(CVX_VornColor::FromColorRef(seed + 50 * round + i));
            const CVX_VornPen pen;
            shape.SetPen(&pen);
            // One round asks for the same pattern 50 times. The seed sets the second length, so
            // workers running at once ask the shared list for different patterns.
            shape.SetDashStyle(GetLineStyleList().FindStored({{100.0 + round, 1.0 + seed}, 2, true}), false);
            ids.push_back(shape.GetId());
        }
        auto& text = Add<CVX_VornObjectGroupText>(group);
        Type(text, std::wstring(2, L'A' + round), Attributes(1, round % 2 ? L"DejaVu Serif" : L"Liberation Sans"));
        group.SetStyle(round == 0 ? ObjectStyle::Shadow : ObjectStyle::Normal, true);
        group.Clone();
    }
    return ids;
}

} // namespace

using ObjectsOnWorkers = DesignPage;

TEST_F(ObjectsOnWorkers, AreTheirOwnBusiness)
{
    const auto projects = CVX_VornDataList::Create();
    std::vector<int32_t> ids[3];
    {
        // Each thread fills its own slot, so ids needs no lock. Both are joined at the closing
        // brace, before the slots are read.
        const std::jthread first([&] { ids[0] = BuildAndDelete(0); }), second([&] { ids[1] = BuildAndDelete(1); });
        projects->AddProject(std::make_unique<CVX_VornProject>());
        Select({&Add(root, MakeRectangle(0, 0, 1, 1))});
        ids[2] = BuildAndDelete(2);
    }
    std::set<int32_t> all;
    for (const std::vector<int32_t>& made : ids)
        all.insert(made.begin(), made.end());
    // Three calls of 20 * 50 shapes. A smaller set means that two threads were given the same id.
    EXPECT_EQ(all.size(), 3000u);

    ObjectChangeCounter = 0;
    std::jthread([] { BuildAndDelete(3); }).join();
    // The worker has ended by now, so a change counted for this thread would show.
    EXPECT_EQ(ObjectChangeCounter, 0u);
}

TEST_F(ObjectsOnWorkers, AreWatchedWhenTheyWereHandedOver)
{
    CVX_VornPage* made = nullptr;
    // The thread that made the page is gone before its selection is used from this one.
    std::jthread([&] { made = &project.AddPage(std::make_unique<CVX_VornPage>(project)); }).join();
    auto& shape = Add(made->Root(), MakeRectangle(0, 0, 1, 1));
    ASSERT_TRUE(made->selection.AddObject(&shape));
    made->Root().RemoveChild(&shape);
    EXPECT_TRUE(made->selection.IsEmpty());
}
