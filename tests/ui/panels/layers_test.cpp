#include "ui/panels/fixture.h"

namespace {

struct LayersList : Panel {
    LayersList()
    {
        panel.RelayoutGroups();
        list = GetDlgItem(In(SectionId::Layers), 1080);
    }

    // Front to back. Capitals are folders: "A(b)" is open, "A[b]" closed.
    void Build(std::string_view tree)
    {
        Page().ResetRoot();
        CVX_VornObject* parent = &Page().Root();
        for (const char letter : tree) {
            if (letter == '(' || letter == '[') {
                parent = parent->GetChild(0);
                parent->expanded = letter == '(';
            } else if (letter == ')' || letter == ']') {
                parent = parent->GetParent();
            } else {
                ObjectPtr object = MakeRectangle(1, 1, 1, 1);
                if (letter < 'a')
                    object = std::make_unique<CVX_VornObjectGroupFolder>();
                object->name = std::wstring(1, letter).c_str();
                parent->InsertChild(std::move(object), 0);
            }
        }
        Select({});
    }
    std::string Tree(const CVX_VornObject* container = nullptr) const // what is selected has a star
    {
        std::string text;
        for (const ObjectPtr& child : (container ? *container : Page().Root()).Children()) {
            const std::string inner = Tree(child.get());
            text = ToUtf8(child->name.ToStdString()) + (Selection().Contains(child.get()) ? "*" : "") +
                   (inner.empty() ? "" : "(" + inner + ")") + text;
        }
        return text;
    }
    void ClickRow(int row, int x = 220, UINT modifiers = 0)
    {
        Advance(1000); // no double click
        Click(list, x, 32 * row + 16, MK_LBUTTON, modifiers);
    }

    HWND list = nullptr;
};

} // namespace

TEST_F(LayersList, AClosedFolderIsMarkedWithAllThatLiesInIt)
{
    Build("F[bc]d");
    CVX_VornObject& folder = *Layers()[1];
    const auto is_marked = [&] { return PixelAt(list, 250, 4) == RGB(0xB5, 0xD5, 0xFF); };
    Select({folder.GetChild(0)});
    EXPECT_FALSE(is_marked());
    Select({folder.GetChild(0), folder.GetChild(1)});
    EXPECT_TRUE(is_marked());
}

TEST_F(LayersList, ClicksSelectHideLockAndOpen)
{
    Build("aF[bc]d");
    ClickRow(0);
    ClickRow(2, 220, MOD_SHIFT);
    EXPECT_EQ(Tree(), "a*F(bc)d*");
    ClickRow(0, 220, MOD_SHIFT);
    EXPECT_EQ(Tree(), "aF(bc)d*");
    ClickRow(0, 220, MOD_SHIFT);
    ClickRow(2);
    EXPECT_EQ(Tree(), "aF(bc)d*");
    ClickRow(1, 98);
    EXPECT_EQ(Tree(), "aF*(bc)d");
    ClickRow(3);
    EXPECT_EQ(Tree(), "aF(bc*)d");

    ClickRow(0, 20);
    ClickRow(4, 21);
    EXPECT_TRUE(!Layers()[2]->IsVisible() && Layers()[0]->IsLocked() && Selection().IsEmpty());
    AnswerPicker(CVX_VornColor::FromColorRef(RGB(1, 2, 3)));
    ClickRow(0, 46);
    EXPECT_EQ(PixelAt(list, 44, 16), RGB(1, 2, 3));
    ClickRow(2);
    ClickRow(9);
    EXPECT_TRUE(Selection().IsEmpty());
    EXPECT_EQ(Steps(), 3u);
    for (int step = 0; step < 3; step++)
        Command(command::Undo);
    EXPECT_TRUE(Layers()[2]->IsVisible() && !Layers()[0]->IsLocked());
}

TEST_F(LayersList, DropsLandWhereTheIndicatorShows)
{
    struct Case {
        const char* tree;
        int row, gap, level;
        const char* result;
    };
    for (const Case& each : std::initializer_list<Case>{
             {"abc", 2, 0, 3, "c*ab"},
             {"abc", 0, 3, 2, "bca*"},
             {"aF[b]c", 0, 2, 1, "F(a*b)c"},
             {"aF[b]c", 0, 2, 0, "F(b)a*c"},
             {"aF(b)c", 0, 2, 0, "F(a*b)c"},
             {"aF(b)c", 0, 3, 1, "F(ba*)c"},
             {"aF(G[b])c", 0, 3, 1, "F(G(b)a*)c"},
             {"aF(G(H(b)))c", 0, 5, 2, "F(G(H(b)a*))c"},
             {"aF(G(H(b)))", 0, 5, 0, "F(G(H(b)))a*"},
             {"aF", 0, 2, 1, "F(a*)"},
             {"F(G(b))c", 0, 2, 2, "F*(G(b))c"},
         }) {
        Build(each.tree);
        Advance(1000);
        const std::string before = Tree();
        const size_t steps = Steps();
        Drag(list, {240, 32 * each.row + 16}, {92 + 16 * each.level, 32 * each.gap + 2});
        EXPECT_EQ(Tree(), each.result) << each.tree;
        if (Steps() > steps)
            Command(command::Undo);
        Select({});
        EXPECT_EQ(Tree(), before);
    }
}

TEST_F(LayersList, ScrollsByRowsAndForgetsWhatIsDeleted)
{
    Build(std::string(60, 'a') + "z");
    for (int notch = 0; notch < 70; notch++)
        TurnWheel(list, 100, 50, -1);
    ClickRow(GetClientRect(list).bottom / 32 - 1);
    EXPECT_TRUE(Selection().Contains(Layers().front().get()));
    Select({Layers().back().get()}); // on the mat
    ClickRow(0);
    EXPECT_TRUE(Selection().Contains(Layers().back().get())) << "its row has come into view";
    Advance(1000); // or the next press is a double click
    Command(command::SelectAll);
    PressMouse(list, 220, 16);
    Page().ResetRoot();
    MoveMouse(list, 220, 90);
    ReleaseMouse(list, 220, 90);
    EXPECT_EQ(PixelAt(list, 200, 10), RGB(0x32, 0x32, 0x32));
}

TEST_F(LayersList, CommandsAndButtons)
{
    Build("aF(G)H");
    ExpectUndoable([&] { Command(command::RemoveEmptyLayers); });
    EXPECT_EQ(Tree(), "aF");
    ExpectUndoable([&] { Push(1083); });
    EXPECT_EQ(Tree(), "<Folder>aF");
    ClickRow(1);
    ExpectUndoable([&] { Command(command::DuplicateCurrentLayer); });
    ClickRow(0);
    ExpectUndoable([&] { Push(1081); });
    ClickRow(1);
    Command(command::UnlockAllLayers);
    Command(command::ShowAllLayers);
    EXPECT_EQ(Tree(), "<Folder>a*F");
    Command(command::HideAllLayers);
    Command(command::ToggleAllLayersLocked);
    EXPECT_TRUE(Selection().IsEmpty() && !Layers()[1]->IsVisible() && Layers()[1]->IsLocked());

    Build("ab");
    WhenIdle([] {
        Press(VK_DOWN);
        Press(VK_RETURN);
    });
    Click(list, 220, 48, MK_RBUTTON);
    EXPECT_EQ(Tree(), "bab*");
    ClickRow(1);
    Press(VK_DELETE);
    EXPECT_EQ(Tree(), "bb");
}

TEST_F(LayersList, PropertiesChangeOnlyWhatTheUserChanged)
{
    Build("ab");
    ExpectUndoable([&] {
        WhenIdle([] {
            Type(L"x");
            Press(VK_RETURN);
        });
        DoubleClick(list, 220, 16);
    });
    EXPECT_EQ(Layers()[1]->name.ToStdString(), L"x");

    Select({Layers()[0].get(), Layers()[1].get()});
    Layers()[0]->SetVisible(false);
    Layers()[0]->SetLayerColor(CVX_VornColor::FromColorRef(RGB(1, 2, 3)));
    ExpectUndoable([&] {
        WhenIdle([] {
            EXPECT_EQ(GetWindowTextW(GetDlgItem(GetActiveWindow(), 1154)), L"<Mixed>");
            EXPECT_EQ(SendMessageW(GetDlgItem(GetActiveWindow(), 1155), BM_GETCHECK), BST_INDETERMINATE);
            ClickItem(GetActiveWindow(), 1156);
            ClickItem(GetActiveWindow(), IDOK);
        });
        Command(command::LayerProperties);
    });
    EXPECT_TRUE(Layers()[0]->IsLocked() && Layers()[1]->IsLocked());
    EXPECT_TRUE(!Layers()[0]->IsVisible() && Layers()[1]->IsVisible());
    EXPECT_NE(Layers()[1]->GetLayerColor().ToColorRef(), RGB(1, 2, 3));
}

TEST_F(LayersList, ShowsWhatIsIntricateAsSoonAsItIsDrawn)
{
    constexpr int x = 73, y = 16; // in the middle of the first thumbnail
    CVX_VornObject& disc = *window.AddObject(MakeIntricateDisc(RGB(255, 0, 0)));
    ExpectColorSoon(list, x, y, RGB(255, 0, 0));
    disc.SetFillColor(CVX_VornColor::FromColorRef(RGB(0, 0, 255)));
    window.UpdateTextObjects();
    ExpectColorSoon(list, x, y, RGB(0, 0, 255));
}
