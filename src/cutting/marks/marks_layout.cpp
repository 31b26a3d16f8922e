// The shapes of each family of marks.
#include "cutting/marks/marks_layout.h"

#include "cutting/catalogue/cutter.h"
#include "cutting/marks/marks_area.h"
#include "document/project/project.h"

namespace {

using Family = RegMarksFamily;
using Layout = CVX_VornRegMarksLayout;
using Lines = std::initializer_list<std::initializer_list<Point>>;

constexpr double K = InternalUnitsFactor;
constexpr double mm = K / 25.4;
constexpr int most_segments = 10000; // along one edge; sizes and spacings come from files

// Clockwise
enum Corner { TopLeft, TopRight, BottomRight, BottomLeft };
constexpr Corner corners[] = {TopLeft, TopRight, BottomRight, BottomLeft};

// The way into the area from a corner, in x and in y
Point InwardsX(Corner corner)
{
    return {corner == TopLeft || corner == BottomLeft ? 1.0 : -1.0, 0};
}

Point InwardsY(Corner corner)
{
    return {0, corner == TopLeft || corner == TopRight ? 1.0 : -1.0};
}

Bounds InUnits(const Bounds& inches)
{
    return Scaled(inches, K);
}

Bounds Around(Point center, double side)
{
    return Bounds::Of(center - Point{side, side} / 2, center + Point{side, side} / 2);
}

class MarksBuilder {
public:
    MarksBuilder(CVX_VornRegMarks& marks, const CVX_VornCutter& cutter, const CVX_VornProject& project,
                 const CVX_VornPage& page)
        : marks_(marks), cutter_(cutter), project_(project), page_(page),
          vertical_(project.mat_orientation == MatOrientation::Vertical),
          absolute_(page.regmark_mode == RegMarkMode::Corners)
    {
    }

    Layout Build();

private:
    // The families
    void BuildGeneric();
    void BuildSensor();
    void BuildCircles();
    void BuildGcc();
    void BuildFixedSheet();
    void BuildSumma();
    void BuildPazzles(const MarkArea& place);
    void BuildRoland();
    void BuildSilhouette(const MarkArea& place);

    // What several of them have
    void SetArea(const Bounds& inches);
    void AddAngles();
    void AddGccCorners();
    void AddFeedArrow();
    void AddGccSegments();
    void DropFourthMark();
    void Number(std::initializer_list<Corner> reading_order);
    void NumberFromFeedSide();
    std::vector<double> GetEvenSegmentPlaces();
    void Expect(Corner corner, Point at);

    // Shapes
    ObjectPtr MakeShape(bool filled, bool stroked) const;
    ObjectPtr MakeLines(Lines lines) const;
    ObjectPtr MakeAngle(Corner corner) const;
    ObjectPtr MakeTee(Point at, Point inwards) const;
    ObjectPtr MakeRectangle(const Bounds& box, bool stroked = false) const;
    ObjectPtr MakeDots(std::initializer_list<Point> centers) const;

    ObjectPtr& Mark(Corner corner);
    Point At(Corner corner) const;
    Point Inside(Corner corner, double by) const { return At(corner) + by * (InwardsX(corner) + InwardsY(corner)); }

    CVX_VornRegMarks& marks_;
    const CVX_VornCutter& cutter_;
    const CVX_VornProject& project_;
    const CVX_VornPage& page_;
    const bool vertical_, absolute_;
    Bounds box_;      // the area, in internal units
    double size_ = 0; // of a mark, likewise
    Layout layout_;
};

Layout MarksBuilder::Build()
{
    if (marks_.family == Family::CircleTenneth)
        marks_.size = 5;
    else if (marks_.family == Family::Roland)
        marks_.size = 10;
    size_ = marks_.size * mm;
    marks_.segment_mark_count = 0;

    const bool scanned_sheet = page_.background[CVX_VornPage::ScannedSheet] != nullptr;
    marks_.on_scanned_sheet = marks_.family == Family::GccICraft && scanned_sheet;
    if (marks_.on_scanned_sheet) {
        BuildFixedSheet();
        return std::move(layout_);
    }

    const std::optional<MarkArea> place = FindMarkArea(marks_, cutter_, project_, page_);
    if (!place)
        return {};
    SetArea(place->area);
    switch (marks_.family) {
    case Family::Generic: BuildGeneric(); break;
    case Family::CircleTenneth: BuildCircles(); break;
    case Family::Gcc:
    case Family::Gcc2:
    case Family::GccICraft: BuildGcc(); break;
    case Family::Summa:
    case Family::SummaOposXY: BuildSumma(); break;
    case Family::Pazzles: BuildPazzles(*place); break;
    case Family::Roland: BuildRoland(); break;
    case Family::Silhouette: BuildSilhouette(*place); break;
    case Family::SkyCut: AddAngles(); break;
    case Family::Graphtec:
        AddAngles();
        NumberFromFeedSide();
        break;
    case Family::KnkForce:
        AddAngles();
        if (!absolute_ && marks_.type != MarkLayout::ThreeBrTrTl)
            DropFourthMark();
        break;
    default: BuildSensor();
    }
    return std::move(layout_);
}

// The families

// For the eye: a dot to aim at, and two arms that point to it.
void MarksBuilder::BuildGeneric()
{
    constexpr double gap = 6, dot = 1;
    const auto& stored = page_.regmark_corners;
    const Point positions[] = {stored.top_left, stored.top_right, stored.bottom_right, stored.bottom_left};
    for (const Corner corner : corners) {
        const Point at = absolute_ ? positions[corner] * K : At(corner);
        const Point x = InwardsX(corner), y = InwardsY(corner);
        const double reach = gap + size_ / 2;
        const auto [left, top, right, bottom] = Around(at, dot);
        const Point a = {left, top}, b = {right, top}, c = {right, bottom}, d = {left, bottom};
        Expect(corner, at);
        Mark(corner) =
            MakeLines({{at + gap * x, at + reach * x}, {at + gap * y, at + reach * y}, {a, b, c, d, a, b, c, d, a}});
    }
    if (absolute_)
        return;

    DropFourthMark();
    const Corner first = vertical_ ? TopLeft : BottomLeft, second = vertical_ ? TopRight : TopLeft;
    const Corner third = vertical_ ? BottomRight : TopRight;
    if (marks_.number_the_marks && marks_.type == MarkLayout::ThreeTlTrBr)
        Number({first, second, third});
    else if (marks_.number_the_marks && marks_.type == MarkLayout::ThreeBrTrTl)
        Number({third, second, first});
}

void MarksBuilder::BuildSensor()
{
    AddAngles();
    for (const double place : GetEvenSegmentPlaces()) {
        if (vertical_) {
            layout_.left_segments.push_back(MakeTee({box_.left, place}, {1, 0}));
            layout_.right_segments.push_back(MakeTee({box_.right, place}, {-1, 0}));
        } else {
            layout_.top_segments.push_back(MakeTee({place, box_.top}, {0, 1}));
            layout_.bottom_segments.push_back(MakeTee({place, box_.bottom}, {0, -1}));
        }
    }

    if (marks_.type != MarkLayout::TwoBlBr) {
        if (marks_.feed_arrow_wanted)
            AddFeedArrow();
        if (marks_.number_the_marks)
            NumberFromFeedSide();
        return;
    }
    Mark(TopLeft).reset();
    Mark(vertical_ ? TopRight : BottomLeft).reset();
    if (marks_.number_the_marks)
        Number({vertical_ ? BottomRight : TopRight, vertical_ ? BottomLeft : BottomRight});
}

// A second dot beside the marks of one edge tells the machine which way the sheet lies.
void MarksBuilder::BuildCircles()
{
    const Point twin = vertical_ ? Point{0, -20 * mm} : Point{-20 * mm, 0};
    const Corner doubled = vertical_ ? BottomRight : TopRight;
    for (const Corner corner : corners) {
        const bool exchanged = !vertical_ && (corner == TopLeft || corner == TopRight);
        const Corner place = exchanged ? Corner(TopLeft + TopRight - corner) : corner;
        const Point at = At(place);
        Expect(corner, at);
        Mark(corner) = place == doubled ? MakeDots({at, at + twin}) : MakeDots({at});
    }
    for (const double place : GetEvenSegmentPlaces()) {
        const Point at = vertical_ ? Point{box_.right, place} : Point{place, box_.top};
        const Point opposite = vertical_ ? Point{box_.left, place} : Point{place, box_.bottom};
        (vertical_ ? layout_.right_segments : layout_.top_segments).push_back(MakeDots({at, at + twin}));
        (vertical_ ? layout_.left_segments : layout_.bottom_segments).push_back(MakeDots({opposite}));
    }
}

void MarksBuilder::BuildGcc()
{
    AddGccCorners();
    AddGccSegments();
    if (marks_.family == Family::Gcc && vertical_)
        Number({BottomRight, BottomLeft, TopLeft, TopRight});
    else if (marks_.family == Family::Gcc)
        Number({TopRight, BottomRight, BottomLeft, TopLeft});
    else if (marks_.family == Family::GccICraft && vertical_)
        Number({TopLeft, TopRight, BottomRight, BottomLeft});
    else if (marks_.family == Family::GccICraft)
        Number({BottomLeft, TopLeft, TopRight, BottomRight});
}

// The marks that the mat of the i-Craft carries itself, for a sheet that was photographed on it
void MarksBuilder::BuildFixedSheet()
{
    constexpr double sheet = 305 / 25.4, inset = 10 / 25.4;
    double width = 0, height = 0;
    project_.GetDisplayedMatSize(width, height);
    const double top = vertical_ ? 0 : height - sheet;
    SetArea({inset, top + inset, sheet - inset, top + sheet - inset});
    size_ = 10 * mm;
    AddGccCorners();
}

void MarksBuilder::BuildSumma()
{
    for (const Corner corner : corners) {
        Expect(corner, At(corner));
        Mark(corner) = MakeRectangle(Bounds::Of(At(corner), Inside(corner, size_)));
    }
    if (marks_.family != Family::SummaOposXY)
        return;
    constexpr double inset = 10 * mm, distance = 5 * mm, width = 3 * mm;
    constexpr double far = distance + width / 2, near = distance - width / 2;
    layout_.bar =
        MakeRectangle(vertical_ ? Bounds{box_.left + inset, box_.bottom - far, box_.right - inset, box_.bottom - near}
                                : Bounds{box_.right - far, box_.top + inset, box_.right - near, box_.bottom - inset});
}

// One mark, the same L in every corner
void MarksBuilder::BuildPazzles(const MarkArea& place)
{
    Point top_left = Point{place.base.left, place.base.top} * K;
    if (marks_.type >= MarkLayout::OneTl && marks_.type <= MarkLayout::OneBr) {
        const bool right = marks_.type == MarkLayout::OneTr || marks_.type == MarkLayout::OneBr;
        const bool bottom = marks_.type == MarkLayout::OneBl || marks_.type == MarkLayout::OneBr;
        top_left = {right ? box_.right - size_ : box_.left, bottom ? box_.bottom - size_ : box_.top};
    }
    const Point knee = top_left + Point{0, size_};
    marks_.expected.top_left = knee; // its drivers take internal units
    layout_.top_left = MakeLines({{top_left, knee, knee + Point{size_, 0}}});
}

void MarksBuilder::BuildRoland()
{
    const auto dot = [this](Corner corner) { return MakeDots({Inside(corner, size_ / 2)}); };
    layout_.top_left = dot(vertical_ ? TopLeft : TopRight);
    if (marks_.type == MarkLayout::Four)
        layout_.top_right = dot(vertical_ ? TopRight : TopLeft);
    layout_.bottom_right = dot(BottomRight);
    layout_.bottom_left = dot(BottomLeft);
}

void MarksBuilder::BuildSilhouette(const MarkArea& place)
{
    if (const Bounds& by = place.distances; !vertical_) // they are those of the printed page, which lies turned
        box_ = InUnits(Grown(place.base, {by.top, by.right, by.bottom, by.left}));
    for (const Corner corner : {TopLeft, BottomLeft, vertical_ ? TopRight : BottomRight})
        Mark(corner) = MakeAngle(corner);
    if (const Corner first = vertical_ ? TopLeft : BottomLeft; WantsSquareMark(cutter_))
        Mark(first) = MakeRectangle(Bounds::Of(At(first), Inside(first, 5 * mm)), true);
}

// What several of them have

void MarksBuilder::SetArea(const Bounds& inches)
{
    marks_.area = layout_.area = inches;
    box_ = InUnits(inches);
}

void MarksBuilder::AddAngles()
{
    for (const Corner corner : corners) {
        Expect(corner, At(corner));
        Mark(corner) = MakeAngle(corner);
    }
}

void MarksBuilder::AddGccCorners()
{
    AddAngles();

    // The lines of the mark that is read first cross.
    constexpr double beyond = 10;
    const Corner first =
        marks_.family == Family::GccICraft ? (vertical_ ? TopLeft : BottomLeft) : (vertical_ ? BottomRight : TopRight);
    const Point at = At(first), x = InwardsX(first), y = InwardsY(first);
    Mark(first) = MakeLines({{at + size_ * x, at - beyond * x}, {at - beyond * y, at + size_ * y}});
    if (marks_.family != Family::Gcc2)
        return;

    // Its neighbours are squares with one side open: a bracket and a cup.
    const Corner bracket = vertical_ ? TopRight : TopLeft, cup = vertical_ ? BottomLeft : BottomRight;
    const auto open_square = [this](Corner corner, Point open, Point along) {
        const Point from = At(corner);
        return MakeLines({{from + size_ * open, from, from + size_ * along, Inside(corner, size_)}});
    };
    Mark(bracket) = open_square(bracket, InwardsX(bracket), InwardsY(bracket));
    Mark(cup) = open_square(cup, InwardsY(cup), InwardsX(cup));
}

void MarksBuilder::AddFeedArrow()
{
    const Point tip = vertical_ ? Point{box_.right - 30, box_.bottom + 30} : Point{box_.right + 30, box_.top + 30};
    const Point back = vertical_ ? Point{0, 20} : Point{20, 0}, aside = vertical_ ? Point{10, 0} : Point{0, -10};
    layout_.feed_arrow = MakeShape(true, false);
    layout_.feed_arrow->SetFillColor(CVX_VornColor::FromColorRef(0xAAAAAA));
    CVX_VornPathList& path = layout_.feed_arrow->Path();
    for (const Point point : {tip, tip + back + aside, tip + back - aside})
        path.LineTo(point);
    path.EndSubpath(Ending::Close);
}

// These keep the spacing that is wanted, and leave a shorter stretch at the end.
void MarksBuilder::AddGccSegments()
{
    const auto steps = [](bool wanted, double spacing_mm, double length) {
        std::vector<double> distances;
        const double spacing = spacing_mm * mm, whole = std::trunc(spacing);
        for (int n = 1; wanted && whole >= 1 && n * whole < std::trunc(length) && n <= most_segments; ++n)
            distances.push_back(n * spacing);
        return distances;
    };
    const auto add_at_sides = [this](double down, auto& left, auto& right) {
        left.push_back(MakeTee({box_.left, box_.top + down}, {1, 0}));
        right.push_back(MakeTee({box_.right, box_.top + down}, {-1, 0}));
    };
    const auto add_at_ends = [this](double x, auto& top, auto& bottom) {
        top.push_back(MakeTee({x, box_.top}, {0, 1}));
        bottom.push_back(MakeTee({x, box_.bottom}, {0, -1}));
    };

    if (marks_.family == Family::Gcc2) { // their x and y are the machine's
        for (const double distance : steps(marks_.segment_marks_y, marks_.segment_spacing_y, box_.Width()))
            add_at_ends(box_.right - distance, layout_.left_segments, layout_.right_segments);
        for (const double distance : steps(marks_.segment_marks_x, marks_.segment_spacing_x, box_.Height()))
            add_at_sides(distance, layout_.top_segments, layout_.bottom_segments);
        return;
    }
    const bool wanted = marks_.segment_marks_x || marks_.segment_marks_y;
    for (const double distance : steps(wanted, marks_.segment_spacing_y, box_.Height()))
        add_at_sides(distance, layout_.left_segments, layout_.right_segments);
    for (const double distance : steps(wanted, marks_.segment_spacing_x, box_.Width()))
        add_at_ends(box_.left + distance, layout_.top_segments, layout_.bottom_segments);
}

// Of the types with three marks; its expected position stays.
void MarksBuilder::DropFourthMark()
{
    if (marks_.type == MarkLayout::ThreeTlTrBr || marks_.type == MarkLayout::ThreeBrTrTl)
        Mark(vertical_ ? BottomLeft : BottomRight).reset();
    else if (marks_.type == MarkLayout::ThreeTlBlBr)
        Mark(vertical_ ? TopRight : TopLeft).reset();
}

void MarksBuilder::Number(std::initializer_list<Corner> reading_order)
{
    for (int number = 0; const Corner corner : reading_order)
        Mark(corner)->name = std::to_wstring(++number);
}

void MarksBuilder::NumberFromFeedSide()
{
    if (vertical_)
        Number({BottomRight, TopRight, TopLeft, BottomLeft});
    else
        Number({TopRight, TopLeft, BottomLeft, BottomRight});
}

// Along the way that the sheet is fed, from the machine's origin on: equal stretches no longer than the spacing.
std::vector<double> MarksBuilder::GetEvenSegmentPlaces()
{
    const double spacing = std::trunc(marks_.segment_spacing_y * mm);
    const double start = vertical_ ? box_.top : box_.left, length = vertical_ ? box_.Height() : box_.Width();
    if (!marks_.segment_marks_y || spacing < 1 || !(length >= 1))
        return {};
    const int count = static_cast<int>(std::clamp<double>(std::ceil(std::trunc(length) / spacing), 1, most_segments));
    marks_.actual_segment_spacing = length / count / mm;
    marks_.segment_mark_count = count - 1;

    std::vector<double> places;
    for (int n = 1; n < count; ++n)
        places.push_back(start + n * length / count);
    if (cutter_.GetOriginCorner() == OriginCorner::BottomRight)
        std::ranges::reverse(places);
    return places;
}

void MarksBuilder::Expect(Corner corner, Point at)
{
    CVX_VornRegMarks::Positions& all = marks_.expected;
    Point* const positions[] = {&all.top_left, &all.top_right, &all.bottom_right, &all.bottom_left};
    *positions[corner] = {cutter_.DocToDeviceX(at.x), cutter_.DocToDeviceY(at.y)};
}

// Shapes. They carry all of their look, so that the screen, the print and an export show the same.

ObjectPtr MarksBuilder::MakeShape(bool filled, bool stroked) const
{
    const CVX_VornColor black;
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->SetFillColor(black);
    shape->SetStrokeColor(black);
    shape->SetFillType(filled ? FillType::Color : FillType::None);
    shape->SetStrokeType(stroked ? StrokeType::Color : StrokeType::None);
    shape->SetStrokeWidth(marks_.thickness * mm);
    return shape;
}

ObjectPtr MarksBuilder::MakeLines(Lines lines) const
{
    ObjectPtr shape = MakeShape(false, true);
    for (const auto& line : lines) {
        for (const Point point : line)
            shape->Path().LineTo(point);
        shape->Path().EndSubpath();
    }
    return shape;
}

ObjectPtr MarksBuilder::MakeAngle(Corner corner) const
{
    const Point at = At(corner);
    return MakeLines({{at + size_ * InwardsX(corner), at, at + size_ * InwardsY(corner)}});
}

ObjectPtr MarksBuilder::MakeTee(Point at, Point inwards) const
{
    const Point along = size_ * Point{std::abs(inwards.y), std::abs(inwards.x)};
    return MakeLines({{at - along, at + along}, {at, at + size_ * inwards}});
}

ObjectPtr MarksBuilder::MakeRectangle(const Bounds& box, bool stroked) const
{
    ObjectPtr shape = MakeShape(true, stroked);
    shape->Path().AddRectangle(box);
    return shape;
}

ObjectPtr MarksBuilder::MakeDots(std::initializer_list<Point> centers) const
{
    ObjectPtr shape = MakeShape(true, false);
    for (const Point center : centers)
        shape->Path().AddCircle(Around(center, size_));
    return shape;
}

ObjectPtr& MarksBuilder::Mark(Corner corner)
{
    ObjectPtr* const marks[] = {&layout_.top_left, &layout_.top_right, &layout_.bottom_right, &layout_.bottom_left};
    return *marks[corner];
}

Point MarksBuilder::At(Corner corner) const
{
    return {InwardsX(corner).x > 0 ? box_.left : box_.right, InwardsY(corner).y > 0 ? box_.top : box_.bottom};
}

} // namespace

Layout LayoutRegMarks(CVX_VornRegMarks& marks, const CVX_VornCutter& cutter, const CVX_VornProject& project,
                      const CVX_VornPage& page)
{
    return MarksBuilder(marks, cutter, project, page).Build();
}

Layout LayoutRegMarks(const CVX_VornProject& project, const CVX_VornPage& page)
{
    CVX_VornRegMarks* marks = GetCurrentRegMarks();
    return marks ? LayoutRegMarks(*marks, *GetCurrentCutter(), project, page) : Layout();
}

// Of the outline as it is seen from `center`, whatever nodes it has
static Point GetMiddle(const CVX_VornPathList& path, Point center)
{
    Point sum;
    double whole = 0;
    for (const auto& contour : path.Subpaths()) {
        std::vector<Point> line;
        contour->FlattenByLength(line, 5);
        for (size_t i = 1; i < line.size(); ++i) {
            const double part = std::abs(Cross(line[i - 1] - center, line[i] - center));
            sum += (line[i - 1] + line[i]) * (part / 2);
            whole += part;
        }
    }
    return whole > 0 ? sum / whole : center;
}

// What isn't on the sheet, as only the selection is printed or cut, lies nowhere there.
static std::vector<PrintedObject> FindPrinted(const CVX_VornPage& page, const Bounds& marks, bool selection_only)
{
    const auto place = [&](Point at) { return at / K - Point{marks.left, marks.top}; };
    ObjectLinks leaves;
    page.Root().CollectLeaves(leaves, {});
    std::vector<PrintedObject> printed;
    for (const CVX_VornObject* leaf : leaves) {
        if (leaf->CountOwnPoints() == 0 || !leaf->IsPrintable())
            continue;
        PrintedObject& object = printed.emplace_back(leaf->GetId());
        if (!selection_only || leaf->IsSelected()) {
            object.corner = place({leaf->GetBounds().left, leaf->GetBounds().top});
            object.middle = place(GetMiddle(leaf->GetOutlinePath(), leaf->GetBounds().Center()));
        }
    }
    return printed;
}

static constexpr double tolerance = 0.1 / 25.4; // files round

static bool AreAlike(const Bounds& a, const Bounds& b)
{
    return AreNear({a.left, a.top}, {b.left, b.top}, tolerance) &&
           AreNear({a.right, a.bottom}, {b.right, b.bottom}, tolerance);
}

static bool LieAlike(const PrintedObject& a, const PrintedObject& b)
{
    return AreNear(a.corner, b.corner, tolerance) && AreNear(a.middle, b.middle, tolerance);
}

bool NotePrintedMarks(CVX_VornPage& page, bool selection_only)
{
    const CVX_VornRegMarksLayout marks = LayoutRegMarks(page.GetProject(), page);
    if (!marks)
        return false;
    std::vector<PrintedObject> objects = FindPrinted(page, marks.area, selection_only);
    const auto are_same = [](const PrintedObject& a, const PrintedObject& b) { return a.id == b.id && LieAlike(a, b); };
    if (page.printed_marks && AreAlike(*page.printed_marks, marks.area) &&
        std::ranges::equal(page.printed_objects, objects, are_same))
        return false;
    page.printed_marks = marks.area;
    page.printed_objects = std::move(objects);
    return true;
}

bool MeetPrintedSheet(const CVX_VornRegMarks& marks, const CVX_VornPage& page)
{
    if (!page.printed_marks || marks.on_scanned_sheet)
        return true;
    Bounds printed = *page.printed_marks;
    if (marks.offset_type == RegMarksPlace::Design && page.regmark_mode != RegMarkMode::Corners)
        printed.Move({marks.area.left - printed.left, marks.area.top - printed.top});
    return AreAlike(printed, marks.area);
}

bool DesignLiesAsPrinted(const CVX_VornRegMarks& marks, const CVX_VornPage& page, bool selection_only)
{
    if (!page.printed_marks || marks.on_scanned_sheet)
        return true;
    const auto get_left = [](const PrintedObject& object) { return object.corner.x; };
    const auto is_among = [&](const std::vector<PrintedObject>& from_left, const PrintedObject& object) {
        const auto first = std::ranges::lower_bound(from_left, object.corner.x - tolerance, {}, get_left);
        const auto end = std::ranges::upper_bound(from_left, object.corner.x + tolerance, {}, get_left);
        return std::any_of(first, end, [&](const PrintedObject& other) { return LieAlike(object, other); });
    };
    const auto are_same = [](const PrintedObject& a, const PrintedObject& b) { // or one is a copy of the other
        return a.id == b.id || AreNear(a.middle - a.corner, b.middle - b.corner, tolerance);
    };
    // What has moved is missing in one place and new in another.
    std::vector<PrintedObject> before = page.printed_objects, now = FindPrinted(page, marks.area, false);
    std::ranges::sort(before, {}, get_left);
    std::ranges::sort(now, {}, get_left);
    std::vector<PrintedObject> added = FindPrinted(page, marks.area, selection_only);
    std::erase_if(added, [&](const PrintedObject& object) {
        return object == PrintedObject{object.id, {}, {}} || is_among(before, object);
    });
    return std::ranges::none_of(before, [&](const PrintedObject& printed) {
        return !is_among(now, printed) &&
               std::ranges::any_of(added, [&](const PrintedObject& object) { return are_same(printed, object); });
    });
}
