/*
 * Runs the resource compiler as a separate program and reads back what it makes, and also reads
 * the resources linked into the test program. The loading tests ask for texts, icons, menus and
 * dialogs, some with a German module that GermanModule compiles and loads for its lifetime. The
 * loaded module is shared by the whole program, so it has to be freed before another test counts
 * on English texts. The compiler tests write small sources to a temporary folder, then look at the
 * exit code and the messages.
 */
#include "platform/windows/pictures.h"

#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/system.h"
#include "platform/system/text.h"
#include "platform/windows/dialog.h"
#include "platform/windows/menu.h"
#include "platform/windows/resource_data.h"
#include "testing/disk.h"

#include <cstring>
#include <gtest/gtest.h>

namespace {

const std::wstring resources = FromUtf8(TEST_DATA "resources");

// The shell gets the words in quotes, so a path with spaces stays one argument, and it joins the
// error output to the ordinary output, where the tests look for messages.
ProgramResult RunCompiler(std::vector<std::wstring> arguments)
{
    // What follows the script becomes $0, $1 and so on, so the compiler has to stand right after
    // it, before the caller's arguments.
    arguments.insert(arguments.begin(), {L"sh", L"-c", L"\"$0\" \"$@\" 2>&1", FromUtf8(RESCOMP)});
    return RunProgram(arguments, {}, 60000);
}

// The program speaks German while this lives.
struct GermanModule {
    // The module's file lies in here. Members go after the destructor's body has run, so the
    // module is freed before its folder goes.
    TemporaryFolder folder;
    bool loaded;

    GermanModule()
    {
        const std::wstring module = folder.Path(L"de.module");
        RunCompiler({L"language", resources, resources + L"/lang/de.txt", module});
        loaded = LoadResourceModule(module);
    }
    ~GermanModule() { FreeResourceModule(); }
};

// The reference points into the dialog, which must outlive it. A missing id fails the test but
// still returns the first item, so the dialog needs at least one.
const DialogItem& ItemOf(const DialogTemplate& dialog, int id)
{
    for (const DialogItem& item : dialog.items) {
        if (item.id == id)
            return item;
    }
    ADD_FAILURE() << "no item " << id;
    return dialog.items.front();
}

DialogTemplate TemplateOf(HINSTANCE module, int id)
{
    return DecodeDialog(FindResourceData(module, L"DIALOG", id)).value();
}

} // namespace

TEST(Resources, AreLinkedIntoTheProgram)
{
    EXPECT_EQ(LoadText(TextId{1}), L"Error");
    EXPECT_EQ(LoadText(TextId{3}), L"12\"x6\" mat\nand more");
    EXPECT_EQ(LoadText(TextId{4}), std::nullopt);
    // The case of the type doesn't matter: the language test finds the same picture as GFXX.
    const auto picture = FindResourceData(L"GfXX", 50);
    ASSERT_GT(picture.size(), 8u);
    EXPECT_EQ(std::memcmp(picture.data(), "\x89PNG", 4), 0);
    EXPECT_TRUE(FindResourceData(L"GFXX", 51).empty());
}

TEST(Resources, IconsComeInTheSizeThatIsAskedFor)
{
    const HICON icon = LoadIconW(GetProgramModule(), IconId{30}),
                larger = LoadIconW(GetProgramModule(), IconId{30}, 24, 24);
    EXPECT_EQ(GetIconSize(icon), (SIZE{16, 16}));
    EXPECT_EQ(GetIconSize(larger), (SIZE{24, 24}));
    DestroyIcon(icon);
    DestroyIcon(larger);
    EXPECT_EQ(LoadIconW(GetProgramModule(), IconId{31}), nullptr);
    const HCURSOR cursor = LoadCursorW(GetProgramModule(), CursorId{40});
    EXPECT_EQ(GetHotSpot(cursor), (POINT{3, 5}));
    // Loading it again gives the same handle, so the cursor isn't the caller's to destroy, unlike
    // the icons above.
    EXPECT_EQ(LoadCursorW(GetProgramModule(), CursorId{40}), cursor);
}

TEST(Resources, LanguageModuleComesFirstAndTheProgramFillsItsGaps)
{
    EXPECT_FALSE(LoadResourceModule(L"/nowhere/at/all"));
    const GermanModule german;
    ASSERT_TRUE(german.loaded);
    EXPECT_FALSE(LoadResourceModule(FromUtf8(RESCOMP))); // another kind of file
    EXPECT_EQ(LoadText(TextId{1}), L"Fehler");
    EXPECT_FALSE(FindResourceData(L"GFXX", 50).empty());

    MENUITEMINFOW item;
    item.fMask = MIIM_STRING;
    const HMENU menu = LoadMenuW(GetLanguageModule(), MenuId{10});
    ASSERT_TRUE(GetMenuItemInfoW(menu, 101, false, item));
    EXPECT_EQ(item.text, L"Neu\tStrg+N");
    DestroyMenu(menu);

    // The destructor of german calls this once more at the end, with nothing loaded by then.
    FreeResourceModule();
    EXPECT_EQ(LoadText(TextId{1}), L"Error");
    EXPECT_EQ(GetLanguageModule(), nullptr);
}

TEST(Resources, DialogsMakeRoomForLongerWords)
{
    const GermanModule german;
    const DialogTemplate english = TemplateOf(GetProgramModule(), 20), longer = TemplateOf(GetLanguageModule(), 20);
    EXPECT_EQ(longer.title, L"Pfadversatz");
    EXPECT_GT(ItemOf(longer, 1169).width, ItemOf(english, 1169).width);
    EXPECT_GT(longer.width, english.width);
    const auto room_right_of = [](const DialogTemplate& dialog, int id) {
        return dialog.width - ItemOf(dialog, id).x - ItemOf(dialog, id).width;
    };
    // The item keeps its distance from the right edge: if a dialog grew from 100 to 120, an item
    // at 45 would have to move to 65.
    EXPECT_EQ(room_right_of(longer, 1), room_right_of(english, 1));

    // In given places, a longer text pushes what stands beside it.
    const DialogTemplate fixed = TemplateOf(GetProgramModule(), 21), pushed = TemplateOf(GetLanguageModule(), 21);
    EXPECT_EQ(ItemOf(fixed, 1154).x, 51);
    EXPECT_EQ(ItemOf(pushed, 1154).x, 51);
    EXPECT_GE(ItemOf(pushed, 1156).x, ItemOf(pushed, 1155).x + ItemOf(pushed, 1155).width);
    EXPECT_GT(ItemOf(pushed, 1156).x, ItemOf(fixed, 1156).x);
}

TEST(Resources, DamagedModulesAreRefused)
{
    const std::string module = EncodeModule({{"STRING/1", "one"}, {"STRING/2", "two"}});
    // A view, not a copy. The pieces cut off below live to the end of their statement, which is
    // long enough.
    const auto bytes = [](const std::string& text) { return std::as_bytes(std::span(text)); };
    ASSERT_TRUE(IsModule(bytes(module)));
    EXPECT_EQ(FindInModule(bytes(module), "STRING/2").size(), 3u);
    // Cuts the module at each length from nothing to one byte short, since a count or offset in it
    // could then point past the end.
    for (size_t length = 0; length < module.size(); length++)
        EXPECT_FALSE(IsModule(bytes(module.substr(0, length)))) << length;

    DialogTemplate dialog;
    dialog.items = {{1, L"BUTTON", L"OK"}, {2, L"BUTTON", L"Cancel"}};
    const std::string encoded = EncodeDialog(dialog);
    EXPECT_TRUE(DecodeDialog(bytes(encoded)));
    for (size_t length = 0; length < encoded.size(); length++)
        EXPECT_FALSE(DecodeDialog(bytes(encoded.substr(0, length)))) << length;
}

TEST(ResourceCompiler, NamesWhatIsWrongAndWritesNothing)
{
    // The message is a part of the expected output. In the overlap case edit 1 covers 5 to 55
    // across and 5 to 19 down, so edit 2 at 40,10 begins inside it. In the next one 60 + 50 = 110
    // passes the width of 100.
    const struct {
        const char *text, *message;
    } cases[] = {
        {"1 \"One\"\n2 \"Two\"\n1 \"One again\"\n", ":3: error: 1 stands already in line 1"},
        {"1 \"One\n", "no end"},
        {"dialog 5 a \"A\"\n  botton 1 \"OK\"\n", ":2: error: there is no kind of item called \"botton\""},
        {"dialog 5 a \"A\"\n  button 1 \"OK\" big\n", "\"big\" means nothing here"},
        {"dialog 5 a \"A\"\n  button 1 \"OK\"\n  button 1 \"Again\"\n", "has an item 1 already"},
        {"dialog 5 a \"A\" 100x50\n  label 1 \"A long text\" at 5,5 10x8\n", "label 1 cuts its text off"},
        {"dialog 5 a \"A\" 100x50\n  edit 1 at 5,5 50x14\n  edit 2 at 40,10 50x14\n", "edit 2 overlaps edit 1"},
        {"dialog 5 a \"A\" 100x50\n  edit 1 at 60,5 50x14\n", "edit 1 reaches out of the dialog"},
        {"menu 5\n  button 1 \"A\"\n", "expected \"-\", a popup"},
        {"accelerators 5\n  ctrl+N 1\n  ctrl+N 2\n", "ctrl+N has a command already"},
        {"accelerators 5\n  strg+N 1\n", "\"strg\" is none of"},
    };
    for (const auto& [text, message] : cases) {
        const TemporaryFolder folder;
        ASSERT_TRUE(ReplaceWholeFile(folder.Path(L"a.txt"), text));
        const ProgramResult result =
            RunCompiler({L"module", folder.Path(L""), folder.Path(L"output"), folder.Path(L"cache")});
        EXPECT_EQ(result.exit_code, 1) << text;
        EXPECT_NE(result.output.find(message), std::string::npos) << result.output;
        EXPECT_FALSE(ReadWholeFile(folder.Path(L"output")));
    }
}

TEST(ResourceCompiler, ChecksTranslations)
{
    // The order of the values counts: where the program passes a number first, a translation that
    // begins with %s would take it for a text. 20.1170 stands for item 1170 of dialog 20.
    const struct {
        const char *text, *message;
    } cases[] = {
        {"2 \"%s von %d\"\n", "the values differ from those of \"Cut %d of %s\""},
        {"9 \"Nichts\"\n", "9 names nothing"},
        {"20.1170 \"Nichts\"\n", "20.1170 names nothing"},
        {"1 \"Fehler\"\n1 \"Irrtum\"\n", ":2: error: 1 is translated twice"},
    };
    for (const auto& [text, message] : cases) {
        const TemporaryFolder folder;
        ASSERT_TRUE(ReplaceWholeFile(folder.Path(L"de.txt"), text));
        const ProgramResult result =
            RunCompiler({L"language", resources, folder.Path(L"de.txt"), folder.Path(L"output")});
        EXPECT_EQ(result.exit_code, 1) << text;
        EXPECT_NE(result.output.find(message), std::string::npos) << result.output;
    }
}

TEST(ResourceCompiler, NamesWhatCodeUses)
{
    const TemporaryFolder folder;
    const auto names_of = [&](const char* text) {
        EXPECT_TRUE(ReplaceWholeFile(folder.Path(L"resources/a.txt"), text));
        return RunCompiler({L"names", folder.Path(L"resources"), folder.Path(L"names")});
    };
    ASSERT_TRUE(CreatePrivateFolder(folder.Path(L"resources")));
    // A given name wins, so 8 is Again and not Retry. Without one the name comes from the words of
    // the first sentence, without the %s, the quotes and the apostrophe: TheFileCantBeRead.
    const auto good = names_of("7 \"The file \"%s\" can't be read. Try again.\"\n8 Again \"Retry\"\n"
                               "dialog 5 offset \"A\"\n  row\n    edit 1599 Distance w40\n    label 3 \"Inches\"\n");
    EXPECT_EQ(good.exit_code, 0) << good.output;
    const auto texts = ReadWholeFile(folder.Path(L"names/strings/a.h")).value_or("");
    EXPECT_NE(texts.find("TextId Again{8};"), std::string::npos) << texts;
    EXPECT_NE(texts.find("TextId TheFileCantBeRead{7};"), std::string::npos) << texts;
    const auto items = ReadWholeFile(folder.Path(L"names/dialogs/a.h")).value_or("");
    EXPECT_NE(items.find("namespace dialog::offset {"), std::string::npos) << items;
    EXPECT_NE(items.find("    Distance = 1599,\n};"), std::string::npos) << items;

    // Both texts would get the name Retry, so the second is refused until it has one of its own.
    const auto same = names_of("7 \"Retry\"\n8 \"Retry\"\n");
    EXPECT_EQ(same.exit_code, 1);
    EXPECT_NE(same.output.find("a.txt:2: error: give it a name"), std::string::npos) << same.output;
}
