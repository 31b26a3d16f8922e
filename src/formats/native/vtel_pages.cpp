// Pages: what lies on them and around the objects.
#include "document/objects/canvas.h"
#include "document/project/project.h"
#include "formats/native/elements.h"
#include "formats/native/vtel.h"

namespace {

// In these four tables the position of a word ties it to a value of its enum. The same table
// serves writing and reading, so changing the order here or in the enum changes what saved
// documents mean.
constexpr const wchar_t* RegMarkModes[] = {L"n", L"r", L"a"};
constexpr const wchar_t* GuidelineKinds[] = {L"h", L"v"};
constexpr const wchar_t* CanvasSizes[] = {L"l", L"f"};
constexpr const wchar_t* TileRules[] = {L"even", L"fixed", L"custom"};

// Used by ReadCanvasRecord, which ignores shorter sides and keeps the length that the record
// started with.
constexpr double SmallestCanvasSide = 0.1;

// By the attributes that hold them, in order
constexpr std::pair<const char*, double Bounds::*> Margins[] = {
    {"rreg_l", &Bounds::left}, {"rreg_r", &Bounds::right}, {"rreg_t", &Bounds::top}, {"rreg_b", &Bounds::bottom}};

// WriteRegMarks writes these four together, and ReadRegMarks accepts them only together.
constexpr std::pair<const char*, double Bounds::*> PrintedMarks[] = {
    {"preg_l", &Bounds::left}, {"preg_t", &Bounds::top}, {"preg_r", &Bounds::right}, {"preg_b", &Bounds::bottom}};

// Pairs attribute names with pointers into the object that was passed, so one list serves both
// directions: a const object gives pointers for writing, a mutable one gives pointers to read
// into. The pairs must not outlive the object.
template<class Object>
auto PrintedPlace(Object& object)
{
    return std::array{std::pair("l", &object.corner.x), std::pair("t", &object.corner.y),
                      std::pair("mx", &object.middle.x), std::pair("my", &object.middle.y)};
}

// Works like PrintedPlace: the numbers are pointers into the corners that were passed, not copies.
template<class Corners>
auto CornerNumbers(Corners& corners)
{
    return std::array{
        std::pair("areg_tlx", &corners.top_left.x),     std::pair("areg_tly", &corners.top_left.y),
        std::pair("areg_trx", &corners.top_right.x),    std::pair("areg_try", &corners.top_right.y),
        std::pair("areg_blx", &corners.bottom_left.x),  std::pair("areg_bly", &corners.bottom_left.y),
        std::pair("areg_brx", &corners.bottom_right.x), std::pair("areg_bry", &corners.bottom_right.y),
    };
}

void WriteRegMarks(const CVX_VornPage& page, CVX_XmlWriter& writer)
{
    WriteAttribute(writer, "regmark", page.regmark_mode, RegMarkModes);
    // Only the numbers of the mode in use are saved. A page in corner mode loses the margins it
    // may still hold, and the other way round.
    if (page.regmark_mode == RegMarkMode::Margins) {
        for (const auto& [name, edge] : Margins)
            WriteAttribute(writer, name, page.regmark_margins.*edge);
    } else if (page.regmark_mode == RegMarkMode::Corners) {
        for (const auto& [name, number] : CornerNumbers(page.regmark_corners))
            WriteAttribute(writer, name, *number);
    }
    if (page.printed_marks) {
        for (const auto& [name, edge] : PrintedMarks)
            WriteAttribute(writer, name, (*page.printed_marks).*edge);
    }
}

void ReadRegMarks(CVX_VornPage& page, const CVX_XmlElement& element)
{
    const auto mode = ReadWord<RegMarkMode>(element, "regmark", RegMarkModes);
    // A missing or unknown word leaves the page's mode alone. The tests below look at the word
    // that was read, not at the page, so in that case no margins or corners are read either.
    page.regmark_mode = mode.value_or(page.regmark_mode);
    if (mode == RegMarkMode::Margins) {
        // A margin that the element lacks becomes 0 and does not keep its earlier value.
        for (const auto& [margin, edge] : Margins)
            page.regmark_margins.*edge = ReadDouble(element, margin).value_or(0);
    } else if (mode == RegMarkMode::Corners) {
        for (const auto& [corner, number] : CornerNumbers(page.regmark_corners))
            ReadNumber(element, corner, *number);
    }
    // Read into a local first, because the four edges count only as a set. If preg_l, preg_t and
    // preg_r are there but preg_b is missing, the page keeps the printed marks it had.
    Bounds printed;
    if (std::ranges::all_of(PrintedMarks,
                            [&](const auto& edge) { return ReadNumber(element, edge.first, printed.*edge.second); }))
        page.printed_marks = printed;
}

void WritePrintedObjects(const CVX_VornPage& page, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<printed>");
    for (const PrintedObject& object : page.printed_objects) {
        writer.AppendRaw("<o");
        WriteAttribute(writer, "id", object.id);
        for (const auto& [name, number] : PrintedPlace(object))
            WriteAttribute(writer, name, *number);
        writer.AppendRaw(" />\n");
    }
    writer.AppendRaw("</printed>\n");
}

void ReadPrintedObjects(CVX_VornPage& page, const CVX_XmlElement& element)
{
    // The element replaces the whole list, so entries from an earlier state of the page do not
    // stay behind.
    page.printed_objects.clear();
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        PrintedObject object = {};
        // An entry needs its id and all four numbers. One that lacks any of them is dropped, and
        // the others are kept.
        if (ReadNumber(child, "id", object.id) && std::ranges::all_of(PrintedPlace(object), [&](const auto& place) {
                return ReadNumber(child, place.first, *place.second);
            }))
            page.printed_objects.push_back(object);
    }
}

// Accepts 1 to 1,073,741,822. The upper bound keeps a huge id in a document from raising
// context.highest_page_id so far that the next id, one higher, would overflow.
bool IsUsableId(int32_t id)
{
    return id > 0 && id < INT32_MAX / 2;
}

// Takes the object itself and everything below it, whereas RenewTakenIds starts with the children.
void CollectIds(const CVX_VornObject& object, std::unordered_set<int32_t>& ids)
{
    ids.insert(object.GetId());
    for (const ObjectPtr& child : object.Children())
        CollectIds(*child, ids);
}

// Objects whose id is taken, by others of the project or of the page itself, get new ones.
void RenewTakenIds(CVX_VornObject& object, std::unordered_set<int32_t>& taken)
{
    for (const ObjectPtr& child : object.Children()) {
        // The insertion fails if the id is already in the set. The first holder keeps its id and
        // the later one gets a new id, which is entered as well, so that an object read further on
        // with that same number is renewed in turn.
        if (!taken.insert(child->GetId()).second) {
            child->RenewId();
            taken.insert(child->GetId());
        }
        RenewTakenIds(*child, taken);
    }
}

} // namespace

// All pages

bool CVX_VornVtel::ReadPages(CVX_VornProject& project, const CVX_XmlElement& element)
{
    // In this mode the objects keep the ids they were saved with, even if the project has them
    // too.
    const bool is_snapshot = context.load_flags.Has(ReadKeepsProject);
    // Without the attribute the first page is chosen. PlacePage changes the value when pages are
    // inserted.
    int32_t current = 0;
    ReadNumber(element, "current", current);

    // Holds the ids of all objects in the project before the first page is read and grows with
    // each page, so clashes between two pages of the same document are found as well.
    std::unordered_set<int32_t> ids;
    for (const auto& page : project.Pages())
        CollectIds(page->Root(), ids);

    bool is_first = true;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (!child.IsNamed("page"))
            continue;
        auto page = std::make_unique<CVX_VornPage>(project);
        // ReadPage overwrites the id that the constructor gave, so it is kept here for pages that
        // are inserted.
        const int32_t unused_id = page->GetId();
        if (!ReadPage(*page, child))
            continue;
        if (!is_snapshot) {
            // RenewTakenIds does not look at the root it is given, so its id is entered by hand.
            // All this has to happen before PlacePage, which may move the layers into another page
            // among objects with the same ids.
            ids.insert(page->Root().GetId());
            RenewTakenIds(page->Root(), ids);
        }
        if (context.load_flags.Has(ReadInserts)) {
            // An inserted page does not keep the id from the document, which may belong to a page
            // of the project, and its name gets a suffix.
            page->SetId(unused_id);
            page->SetName(page->GetName().ToStdString() + project.import_page_suffix.ToStdString());
        }
        PlacePage(project, std::move(page), is_first, current);
        is_first = false;
    }
    // An index out of range is ignored, and the page that was current after placing stays current.
    if (current >= 0 && current < std::ssize(project.Pages()))
        project.SetCurrentPage(project.Pages()[current].get());
    return true;
}

// Decides by the load flags where a page goes: it is appended, takes the place of the page with
// its id, or is inserted. An inserted page may in turn replace a lone empty page, give its layers
// to the current page or be appended. Only inserting changes the index in current.
void CVX_VornVtel::PlacePage(CVX_VornProject& project, std::unique_ptr<CVX_VornPage> page, bool is_first, int& current)
{
    const Flags<VtelReadFlag> flags = context.load_flags;
    const auto append = [&] {
        // A page keeps its id if that is usable and free. Otherwise it gets one above the highest
        // known: if both the context and the project have 2 as their highest, it becomes 3. The
        // context remembers the new number for the pages that follow.
        if (!IsUsableId(page->GetId()) || project.FindPageById(page->GetId())) {
            const auto& pages = project.Pages();
            int32_t highest = context.highest_page_id;
            for (const auto& other : pages)
                highest = std::max(highest, other->GetId());
            page->SetId(context.highest_page_id = highest + 1);
        }
        project.SetCurrentPage(&project.AddPage(std::move(page)));
    };
    // True if no flag is set apart from ReadKeepsEmptyTexts, which has no say in where a page
    // goes. ReadAppendsPages comes before all other flags.
    if (!(flags & ~ReadKeepsEmptyTexts) || flags.Has(ReadAppendsPages))
        return append();
    if (!flags.Has(ReadInserts)) {
        // Fetched in a statement of its own, because the page is moved in the call below and the
        // order in which arguments are evaluated is not fixed.
        const int32_t id = page->GetId();
        project.ReplacePage(std::move(page), id);
        return;
    }

    // Null unless the project has exactly one page.
    CVX_VornPage* only = project.Pages().size() == 1 ? project.Pages().front().get() : nullptr;
    // Documents from before 4 replace an empty page even without the flag, and merging starts with
    // 5. With 4 and no flag neither applies, so every inserted page is appended.
    const bool replaces_empty = flags.Has(ReadReplacesEmptyPage) || !Since(4);
    const bool merges = !replaces_empty && Since(5);
    if (replaces_empty && is_first && only && only->Root().Children().empty()) {
        // The new page takes over the id of the empty one, so whatever refers to that page by id
        // finds its replacement.
        page->SetId(only->GetId());
        project.ReplacePage(std::move(page), only->GetId());
    } else if (merges && is_first && project.GetCurrentPage()) {
        // Only the layers move to the current page. The page that was read goes away on return,
        // together with its name, colour, guides and tiles. Further pages of the document are not
        // the first and are appended.
        for (ObjectPtr& layer : page->Root().DetachAllChildren())
            project.GetCurrentPage()->Root().AddChild(std::move(layer));
        current = project.GetCurrentPageIndex();
        return;
    } else {
        append();
    }
    // The index read from the document counts the pages of that document. After inserting it is
    // replaced by the last page of the project, which is where the page has just been put;
    // ReadPages then selects it.
    current = static_cast<int>(project.Pages().size()) - 1;
}

// One page

void CVX_VornVtel::WritePage(const CVX_VornPage& page, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<page");
    WriteAttribute(writer, "id", page.GetId());
    WriteAttribute(writer, "name", std::wstring_view(page.GetName()));
    WriteColor(writer, "color", page.GetColor());
    // The version tests come in two rounds, because all attributes have to be written before the
    // opening tag ends and the child elements after it.
    if (Since(4))
        WriteRegMarks(page, writer);
    if (Since(5)) {
        WriteAttribute(writer, "guides", page.guidelines_shown);
        WriteAttribute(writer, "canvas", page.IsCanvasShown());
    }
    writer.AppendRaw(" >\n");

    if (Since(5)) {
        WriteGuides(page, writer);
        WriteCanvas(page, writer);
    }
    if (Since(3))
        WriteTiles(page, writer);
    if (Since(4) && !page.printed_objects.empty())
        WritePrintedObjects(page, writer);
    // The selection is written before the objects it names. That works because ReadSelection only
    // notes the ids, and ReadPage looks for the objects after all elements were read.
    WriteSelection(page, writer);
    WritePageObjects(page, writer);
    writer.AppendRaw("</page>\n");
}

void CVX_VornVtel::WritePageObjects(const CVX_VornPage& page, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<objects>");
    // The root is not written itself, only its layers. On reading they go into the root that the
    // new page already has.
    for (const ObjectPtr& layer : page.Root().Children())
        WriteObjectElement(*layer, writer);
    writer.AppendRaw("</objects>");
}

bool CVX_VornVtel::ReadPage(CVX_VornPage& page, const CVX_XmlElement& element)
{
    const uint32_t changes = ObjectChangeCounter; // reading is none
    // Keeps ReadObjectElement from refreshing each layer separately. Everything is done once
    // below, when the page is complete and the counter has been lowered again.
    ++reading_depth_;
    int32_t id = 0;
    if (ReadNumber(element, "id", id)) {
        page.SetId(id);
        // An id that is not usable is still set on the page but does not count towards the
        // highest. When the page is appended, it gets a new one.
        if (IsUsableId(id))
            context.highest_page_id = std::max(context.highest_page_id, id);
    }
    std::wstring name;
    if (ReadAttribute(element, "name", name))
        page.SetName(name);
    if (const auto color = ReadColor(element, "color"))
        page.SetColor(*color);
    ReadRegMarks(page, element);
    // The attribute canvas says whether the mat is shown; the child element of the same name holds
    // the mat itself.
    if (const auto shown = ReadFlag(element, "canvas"))
        page.ShowCanvas(*shown);
    ReadAttribute(element, "guides", page.guidelines_shown);

    ReadPageElements(page, element);
    --reading_depth_;
    page.Root().RefreshGeometry(0);
    // Follows the refresh, since what objects generate depends on where they lie.
    BuildEffects(page.Root());
    // Needs all objects in place and still under the ids from the document. ReadPages gives new
    // ids only after this method has returned.
    context.RestoreSelection(page.selection);
    // Comes last, so that changes counted while attributes, objects and effects were set up are
    // taken back too.
    ObjectChangeCounter = changes;
    return true;
}

void CVX_VornVtel::ReadPageElements(CVX_VornPage& page, const CVX_XmlElement& element)
{
    // The elements may come in any order, and unknown ones are ignored. An element that is missing
    // leaves its part of the page as it was, since each reader clears only its own list.
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("selection"))
            ReadSelection(page, child);
        else if (child.IsNamed("objects"))
            ReadObjectList(page.Root(), child);
        else if (child.IsNamed("tiles"))
            ReadTiles(page, child);
        else if (child.IsNamed("canvas"))
            ReadCanvas(page, child);
        else if (child.IsNamed("guides"))
            ReadGuides(page, child);
        else if (child.IsNamed("printed"))
            ReadPrintedObjects(page, child);
    }
}

void CVX_VornVtel::WriteSelection(const CVX_VornPage& page, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<selection>");
    for (const CVX_VornObject* object : page.selection.Objects()) {
        writer.AppendRaw("<select");
        WriteAttribute(writer, "id", object->GetId());
        writer.AppendRaw(" />\n");
    }
    writer.AppendRaw("</selection>");
}

// The page is not needed: the ids wait in the context, because the objects they belong to may not
// have been read yet.
bool CVX_VornVtel::ReadSelection(CVX_VornPage&, const CVX_XmlElement& element)
{
    int32_t id = 0;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("select") && ReadNumber(child, "id", id))
            context.AddPendingSelection(id);
    }
    return true;
}

// Guide lines

void CVX_VornVtel::WriteGuides(const CVX_VornPage& page, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<guides>");
    // Both directions go into one list. The attribute d tells them apart on reading.
    for (const auto* guidelines : {&page.guidelines.Horizontal(), &page.guidelines.Vertical()}) {
        for (const auto& guideline : *guidelines) {
            writer.AppendRaw("<guide");
            WriteAttribute(writer, "d", guideline->kind, GuidelineKinds);
            WriteAttribute(writer, "n", std::wstring_view(guideline->name));
            WriteColorText(writer, "c", guideline->color);
            WriteAttribute(writer, "x", guideline->x);
            WriteAttribute(writer, "y", guideline->y);
            WriteAttribute(writer, "a", guideline->a);
            WriteAttribute(writer, "l", guideline->locked);
            WriteAttribute(writer, "v", guideline->visible);
            writer.AppendRaw("/>\n");
        }
    }
    writer.AppendRaw("</guides>\n");
}

bool CVX_VornVtel::ReadGuides(CVX_VornPage& page, const CVX_XmlElement& element)
{
    page.guidelines.RemoveAllHorizontal(); // an old state of the page takes their place
    page.guidelines.RemoveAllVertical();
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        auto guideline = std::make_unique<CVX_VornGuideline>();
        // A guide is built completely before it is added, so the page already knows its direction
        // when it takes it over.
        if (child.IsNamed("guide") && ReadGuide(*guideline, child))
            page.guidelines.Add(std::move(guideline));
    }
    return true;
}

bool CVX_VornVtel::ReadGuide(CVX_VornGuideline& guideline, const CVX_XmlElement& element)
{
    std::wstring text;
    // Any word other than h makes a vertical guide. Without the attribute the guide keeps the kind
    // it was created with.
    if (ReadAttribute(element, "d", text))
        guideline.kind = text == GuidelineKinds[0] ? GuidelineKind::Horizontal : GuidelineKind::Vertical;
    if (ReadAttribute(element, "n", text))
        guideline.name = text;
    ReadColorText(element, "c", guideline.color);
    ReadNumber(element, "x", guideline.x);
    ReadNumber(element, "y", guideline.y);
    ReadNumber(element, "a", guideline.a);
    ReadAttribute(element, "l", guideline.locked);
    ReadAttribute(element, "v", guideline.visible);
    return true;
}

// The mat template that the page lies on

void CVX_VornVtel::WriteCanvas(const CVX_VornPage& page, CVX_XmlWriter& writer)
{
    // The cast gives null both for a page without a canvas and for one whose canvas is of another
    // class. In both cases nothing is written.
    const auto* canvas = dynamic_cast<const CVX_VornObjectCanvas*>(page.GetCanvas());
    if (!canvas)
        return;
    const CVX_VornCanvasRecord& record = canvas->GetRecord();
    writer.AppendRaw("<canvas");
    // The cast wraps negative ids around: -1 is written as 4294967295.
    WriteUnsigned(writer, "id", static_cast<uint32_t>(record.id));
    WriteAttribute(writer, "st", record.size_type, CanvasSizes);
    WriteAttribute(writer, "x", record.x);
    WriteAttribute(writer, "y", record.y);
    WriteAttribute(writer, "w", record.width);
    WriteAttribute(writer, "h", record.height);
    WriteAttribute(writer, "kr", record.keep_ratio);
    WriteAttribute(writer, "a", record.rotation);
    WriteAttribute(writer, "fh", record.flip_horizontal);
    WriteAttribute(writer, "fv", record.flip_vertical);
    WriteAttribute(writer, "ufc", record.use_fill_color);
    WriteColorText(writer, "fc", record.fill_color);
    WriteAttribute(writer, "vn", std::wstring_view(record.variant_name));
    WriteAttribute(writer, "sn", std::wstring_view(record.size_name));
    writer.AppendRaw(">\n<objects>");
    // The canvas is saved twice over: as the record in the attributes and as an object with its
    // children. WritePage calls this only from 5 on, so the object is written as group_canvas, the
    // one kind that ReadCanvas accepts.
    WriteObjectElement(*canvas, writer);
    writer.AppendRaw("</objects></canvas>");
}

static void ReadCanvasRecord(CVX_VornCanvasRecord& record, const CVX_XmlElement& element)
{
    std::wstring text;
    ReadAttribute(element, "st", record.size_type, CanvasSizes);
    ReadNumber(element, "x", record.x);
    ReadNumber(element, "y", record.y);
    for (const auto& [name, side] : {std::pair("w", &record.width), std::pair("h", &record.height)}) {
        // A missing side counts as 0 and fails the test like one that is too short. With w at 0.05
        // the record keeps its initial width, while 0.1 is just accepted.
        if (const double length = ReadDouble(element, name).value_or(0); length >= SmallestCanvasSide)
            *side = length;
    }
    // Without kr the ratio is not kept, and without a the rotation is 0, whatever the record
    // started with. The flips and the fill colour go straight into their fields instead.
    record.keep_ratio = ReadFlag(element, "kr").value_or(false);
    record.SetRotation(ReadDouble(element, "a").value_or(0));
    ReadAttribute(element, "fh", record.flip_horizontal);
    ReadAttribute(element, "fv", record.flip_vertical);
    ReadAttribute(element, "ufc", record.use_fill_color);
    ReadColorText(element, "fc", record.fill_color);
    if (ReadAttribute(element, "vn", text))
        record.variant_name = text;
    if (ReadAttribute(element, "sn", text))
        record.size_name = text;
}

bool CVX_VornVtel::ReadCanvas(CVX_VornPage& page, const CVX_XmlElement& element)
{
    CVX_VornCanvasRecord record;
    ReadCanvasRecord(record, element);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        // A temporary group serves as the container that ReadObjectList needs. Only its first
        // child is taken out; any others go away with the group at the end of the pass.
        CVX_VornObjectGroup objects;
        if (!child.IsNamed("objects") || !ReadObjectList(objects, child))
            continue;
        ObjectPtr first = objects.TakeChild(objects.GetChild(0));
        auto* canvas = dynamic_cast<CVX_VornObjectCanvas*>(first.get());
        // An object of another kind is dropped, and the page keeps the canvas it had.
        if (!canvas)
            continue;
        canvas->SetMatrix({}, StoreMatrix); // the record says it all again
        canvas->ApplyCanvasRecord(record);
        // The canvas was read while ReadPage held the depth above zero, so ReadObjectElement built
        // no effects for it. It is done here, after the record has given the canvas its final size
        // and place.
        BuildEffects(*canvas);
        page.SetCanvas(std::move(first));
    }
    return true;
}

// Tiles

void CVX_VornVtel::WriteTiles(const CVX_VornPage& page, CVX_XmlWriter& writer)
{
    const CVX_VornTileSettings& tiling = page.tiling;
    writer.AppendRaw("<tiles");
    WriteAttribute(writer, "col_type", tiling.column_type, TileRules);
    WriteAttribute(writer, "row_type", tiling.row_type, TileRules);
    // The numbers for all rules are written, whichever rule is in use, so a count or width that is
    // not active now survives saving.
    WriteAttribute(writer, "col_even", tiling.column_count);
    WriteAttribute(writer, "row_even", tiling.row_count);
    WriteAttribute(writer, "col_fixed", tiling.column_width);
    WriteAttribute(writer, "row_fixed", tiling.row_height);
    WriteAttribute(writer, "col_overlap", tiling.column_overlap_on);
    WriteAttribute(writer, "col_overlap_inch", tiling.column_overlap);
    WriteAttribute(writer, "row_overlap", tiling.row_overlap_on);
    WriteAttribute(writer, "row_overlap_inch", tiling.row_overlap);
    writer.AppendRaw(" >\n");
    for (const CVX_VornTilingData_Tile& tile : tiling.tiles) {
        writer.AppendRaw("<tile");
        WriteAttribute(writer, "l", tile.rectangle.left);
        WriteAttribute(writer, "t", tile.rectangle.top);
        WriteAttribute(writer, "r", tile.rectangle.right);
        WriteAttribute(writer, "b", tile.rectangle.bottom);
        WriteAttribute(writer, "active", tile.active);
        writer.AppendRaw(" />\n");
    }
    writer.AppendRaw("</tiles>");
}

bool CVX_VornVtel::ReadTiles(CVX_VornPage& page, const CVX_XmlElement& element)
{
    CVX_VornTileSettings& tiling = page.tiling;
    ReadAttribute(element, "col_type", tiling.column_type, TileRules);
    ReadAttribute(element, "row_type", tiling.row_type, TileRules);
    ReadNumber(element, "col_even", tiling.column_count);
    ReadNumber(element, "row_even", tiling.row_count);
    ReadNumber(element, "col_fixed", tiling.column_width);
    ReadNumber(element, "row_fixed", tiling.row_height);
    // Whether tiles overlap and by how much are separate attributes, so the amount is kept while
    // the overlap is off.
    ReadAttribute(element, "col_overlap", tiling.column_overlap_on);
    ReadAttribute(element, "row_overlap", tiling.row_overlap_on);
    ReadNumber(element, "col_overlap_inch", tiling.column_overlap);
    ReadNumber(element, "row_overlap_inch", tiling.row_overlap);
    // The list is built anew from the element, while the settings above are changed in place.
    tiling.tiles.clear();
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("tile"))
            ReadTile(tiling.tiles, child);
    }
    return true;
}

bool CVX_VornVtel::ReadTile(std::vector<CVX_VornTilingData_Tile>& tiles, const CVX_XmlElement& element)
{
    // The tile is added first and then filled through the reference. This holds as long as nothing
    // else is added to the vector inside this method, since growing would move the tiles.
    CVX_VornTilingData_Tile& tile = tiles.emplace_back();
    ReadNumber(element, "l", tile.rectangle.left);
    ReadNumber(element, "t", tile.rectangle.top);
    ReadNumber(element, "r", tile.rectangle.right);
    ReadNumber(element, "b", tile.rectangle.bottom);
    ReadAttribute(element, "active", tile.active);
    // Puts the edges in order from a copy, so that left is never greater than right nor top
    // greater than bottom: l 5 and r 2 become left 2 and right 5.
    const CVX_Rect read = tile.rectangle;
    tile.rectangle = {std::min(read.left, read.right), std::min(read.top, read.bottom), std::max(read.left, read.right),
                      std::max(read.top, read.bottom)};
    return true;
}
