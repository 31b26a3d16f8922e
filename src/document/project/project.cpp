#include "document/project/project.h"

#include "cutting/catalogue/cutter_list.h"
#include "document/objects/reorder.h"
#include "foundation/language.h"
#include "foundation/user_folders.h"

static uint32_t last_project_id = 0;

static std::wstring AutosaveName()
{
    return Format(L"_vornauto_%d", GetInstanceNumber());
}

CVX_VornProject::CVX_VornProject() : title(TranslateName(L"Untitled").c_str()), id_(++last_project_id)
{
    ResetToNew();
    autosave_path_ = GetTempFilePath(AutosaveName(), true);
    if (MakeProjectHistory)
        history_ = MakeProjectHistory(*this);
}

CVX_VornProject::~CVX_VornProject()
{
    DeletePages();
    DeleteAutosaveFile();
}

void CVX_VornProject::DeleteAutosaveFile()
{
    if (!autosave_path_.IsEmpty() && autosave_path_.Exists())
        autosave_path_.Delete();
}

// Starting over

void CVX_VornProject::ResetToNew()
{
    ForgetPages();
    DeleteAutosaveFile();
    mat_wu = mat_hu = material_wu = material_hu = NewMatSide;
    material_xu = material_yu = 0;
    legacy_mat_size = 1;
    mat_orientation = MatOrientation::Vertical;
    mat_units = MatUnits::Inches;
    tool_state.Reset();
    UpdateCutArea();
    text_insertion_point = text_origin = {cut_area.left, cut_area.top};
}

void CVX_VornProject::ResetForLoad()
{
    ForgetPages();
    info.Clear();
}

void CVX_VornProject::ForgetPages()
{
    DeletePages();
    next_page_id = 1;
    page_name_number = 1;
    page_color_index = 0;
}

// The document

bool CVX_VornProject::SetPath(const CVX_FilePath& file, const FileStamp& stamp)
{
    path_ = file;
    stamp_ = stamp;
    return path_.CopyFileName(title, path_no_extension | path_of_local_copy);
}

bool CVX_VornProject::IsIn(const CVX_FilePath& file, const FileStamp& stamp) const
{
    return !file.IsEmpty() &&
           (path_.GetPath() == file.GetPath() ||
            (stamp != FileStamp() && stamp.device == stamp_.device && stamp.number == stamp_.number));
}

bool CVX_VornProject::WasFileChanged(const FileStamp& now) const
{
    constexpr int64_t coarse_clock = 2; // seconds; sticks have rounded to that when they come back
    return now != FileStamp() && stamp_ != FileStamp() &&
           (now.size != stamp_.size || std::abs(now.seconds - stamp_.seconds) > coarse_clock);
}

void CVX_VornProject::SetUntitled()
{
    path_ = {};
    title = TranslateName(L"Untitled").c_str();
}

void CVX_VornProject::SetAutosaveName(const CVX_FilePath& folder)
{
    autosave_path_.CombineFolder(AutosaveName(), folder);
}

// Pages

int CVX_VornProject::IndexOfPage(const CVX_VornPage* page) const
{
    const auto found = std::ranges::find(pages_, page, &std::unique_ptr<CVX_VornPage>::get);
    return found != pages_.end() ? static_cast<int>(found - pages_.begin()) : -1;
}

int CVX_VornProject::GetCurrentPageIndex() const
{
    return std::max(IndexOfPage(current_page_), 0);
}

CVX_VornPage* CVX_VornProject::FindPageById(int32_t id) const
{
    const auto found = std::ranges::find_if(pages_, [&](const auto& page) { return page->GetId() == id; });
    return found != pages_.end() ? found->get() : nullptr;
}

CVX_VornPage& CVX_VornProject::AddPage(std::unique_ptr<CVX_VornPage> page)
{
    return InsertPage(std::move(page), static_cast<int>(pages_.size()));
}

CVX_VornPage& CVX_VornProject::InsertPage(std::unique_ptr<CVX_VornPage> page, int index)
{
    const ptrdiff_t place = std::clamp<ptrdiff_t>(index, 0, std::ssize(pages_));
    return **pages_.insert(pages_.begin() + place, std::move(page));
}

bool CVX_VornProject::ReplacePage(std::unique_ptr<CVX_VornPage>&& page, int32_t id)
{
    CVX_VornPage* old = FindPageById(id);
    if (!page || !old)
        return false;
    if (current_page_ == old)
        current_page_ = page.get();
    pages_[IndexOfPage(old)] = std::move(page);
    return true;
}

std::unique_ptr<CVX_VornPage> CVX_VornProject::DetachPage(int index)
{
    if (index < 0 || index >= std::ssize(pages_))
        return nullptr;
    std::unique_ptr<CVX_VornPage> page = std::move(pages_[index]);
    pages_.erase(pages_.begin() + index);
    current_page_ = pages_.empty() ? nullptr : pages_[std::max(index - 1, 0)].get();
    ++ObjectChangeCounter;
    return page;
}

bool CVX_VornProject::DeletePageAt(int index)
{
    return DetachPage(index) != nullptr;
}

bool CVX_VornProject::DeletePage(CVX_VornPage* page, CVX_UndoRecorder* undo)
{
    const int index = IndexOfPage(page);
    std::unique_ptr<CVX_VornPage> detached = DetachPage(index);
    if (!detached)
        return false;
    if (!undo)
        return true;
    undo->PageDeleted(std::move(detached), index);
    if (pages_.empty()) {
        current_page_ = &AddPage(std::make_unique<CVX_VornPage>(*this));
        undo->PageAdded(*current_page_);
    }
    return true;
}

void CVX_VornProject::DeletePages()
{
    current_page_ = nullptr;
    pages_.clear();
}

bool CVX_VornProject::MovePage(int from, int to)
{
    return MoveInList(pages_, from, to);
}

CVX_WideBuffer CVX_VornProject::GetDefaultPageName() const
{
    return Format(TranslateName(L"Page %d"), page_name_number);
}

// The mat

namespace {

constexpr double PerInch = 1000; // mats are measured in thousandths

// Below a thousandth the rest is cut off, but not what computing lost: 8.2 inches are 8200.
int32_t ToThousandths(double inches)
{
    return std::abs(inches) < 1e6 ? static_cast<int32_t>(inches * PerInch + 1e-6) : 0;
}

} // namespace

bool CVX_VornProject::SetMatSize(double width, double height)
{
    return SetMatSizeRaw(ToThousandths(width), ToThousandths(height));
}

bool CVX_VornProject::SetMatSizeRaw(int32_t width, int32_t height)
{
    if (width < MinimumMatSide || width > MaximumMatWidth || height < MinimumMatSide || height > MaximumMatHeight)
        return false;
    mat_wu = material_wu = width;
    mat_hu = material_hu = height;
    UpdateCutArea();
    return true;
}

void CVX_VornProject::UpdateCutArea()
{
    const CVX_VornCutter* cutter = GetCurrentCutter();
    const Bounds margins = cutter ? cutter->margins : Bounds();
    cut_area = {margins.left, margins.top, GetMatWidth() - margins.right, GetMatHeight() - margins.bottom};
}

void CVX_VornProject::SetMatOrientation(MatOrientation orientation, bool turn_content)
{
    const bool turns = orientation != mat_orientation;
    mat_orientation = orientation;
    UpdateCutArea();
    if (!turns || !turn_content)
        return;

    double mat_width = 0, mat_height = 0; // as it is shown now
    GetDisplayedMatSize(mat_width, mat_height);
    const bool upright = orientation == MatOrientation::Vertical;
    const double angle = upright ? -90 : 90;
    for (const std::unique_ptr<CVX_VornPage>& page : pages_) {
        for (const ObjectPtr& layer : page->Root().Children()) {
            double x = 0, y = 0, width = 0, height = 0;
            layer->GetPosition(x, y);
            layer->GetSize(width, height);
            layer->RotateAboutPivot(angle, angle, StoreMatrix);
            if (upright)
                layer->SetPosition(mat_width - (y + height), x);
            else
                layer->SetPosition(y, mat_height - (x + width));
            layer->RebuildEffects();
        }
    }
}

void CVX_VornProject::GetDisplayedMatSize(double& width, double& height) const
{
    width = GetMatWidth();
    height = GetMatHeight();
    if (mat_orientation == MatOrientation::Vertical)
        std::swap(width, height);
}

void CVX_VornProject::GetMaterialSizeInches(double& width, double& height) const
{
    width = material_wu / PerInch;
    height = material_hu / PerInch;
    if (mat_orientation == MatOrientation::Vertical)
        std::swap(width, height);
}

Bounds CVX_VornProject::GetDisplayedCutArea() const
{
    if (mat_orientation != MatOrientation::Vertical)
        return cut_area;
    return {cut_area.top, cut_area.left, cut_area.bottom, cut_area.right};
}

// Everything on the pages

void CVX_VornProject::CollectFonts(CVX_VornFontLibrary& fonts)
{
    for (const std::unique_ptr<CVX_VornPage>& page : pages_)
        page->Root().CollectFonts(fonts, true);
}

void CVX_VornProject::RelinkFonts(const CVX_FontSubstitutes& substitutes)
{
    for (const std::unique_ptr<CVX_VornPage>& page : pages_)
        page->Root().RelinkFonts(substitutes);
}

void CVX_VornProject::ApplyMaterialPresetChange(const CVX_VornCutMaterialPreset& old_preset,
                                                const CVX_VornCutMaterialPreset& preset)
{
    for (const std::unique_ptr<CVX_VornPage>& page : pages_)
        page->Root().UpdateCutMaterialPreset(old_preset, preset);
}

// The machine

CVX_VornCutter* GetCurrentCutter()
{
    const CVX_VornCutterList* cutters = FindCutterList(CVX_VornCutterList::user_list);
    return cutters ? cutters->GetCurrent() : nullptr;
}

CVX_VornRegMarks* GetCurrentRegMarks()
{
    CVX_VornCutter* cutter = GetCurrentCutter();
    return cutter ? cutter->GetRegMarks() : nullptr;
}
