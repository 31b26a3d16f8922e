#include "document/project/data_list.h"

#include "document/objects/reorder.h"
#include "foundation/language.h"

#include <cwchar>
#include <set>
#include <thread>

static CVX_VornDataList* active_list = nullptr;
static std::thread::id owning_thread;

std::unique_ptr<CVX_VornDataList> CVX_VornDataList::Create()
{
    if (active_list)
        return nullptr;
    std::unique_ptr<CVX_VornDataList> list(new CVX_VornDataList);
    active_list = list.get();
    owning_thread = std::this_thread::get_id();
    return list;
}

CVX_VornDataList* CVX_VornDataList::GetActive()
{
    return active_list;
}

CVX_VornDataList* CVX_VornDataList::GetOwn()
{
    return std::this_thread::get_id() == owning_thread ? active_list : nullptr;
}

CVX_VornDataList::~CVX_VornDataList()
{
    active_list = nullptr;
}

CVX_VornProject* CVX_VornDataList::AddProject(std::unique_ptr<CVX_VornProject> project)
{
    constexpr int UndoDepth = 500;
    if (!project)
        return nullptr;
    if (CVX_ProjectHistory* history = project->GetUndoManager()) {
        project->SetAutosaveName(history->GetUndoFolder());
        history->SetMaximumDepth(UndoDepth);
    }
    current_ = project.get();
    projects_.push_back(std::move(project));
    return current_;
}

bool CVX_VornDataList::RemoveProject(uint32_t id)
{
    const auto found = std::ranges::find_if(projects_, [&](const auto& project) { return project->GetId() == id; });
    if (found == projects_.end())
        return false;
    const ptrdiff_t index = found - projects_.begin();
    const std::unique_ptr<CVX_VornProject> removed = std::move(*found); // deleted when the list is in order
    projects_.erase(found);
    current_ = projects_.empty() ? nullptr : projects_[std::max<ptrdiff_t>(index - 1, 0)].get();
    return true;
}

bool CVX_VornDataList::MoveProject(int from, int to)
{
    return MoveInList(projects_, from, to);
}

CVX_WideBuffer CVX_VornDataList::GetNextUntitledName() const
{
    const std::wstring untitled = TranslateName(L"Untitled") + L'-';
    std::set<long> taken;
    for (const std::unique_ptr<CVX_VornProject>& project : projects_) {
        const std::wstring title = project->title.ToStdString();
        if (const size_t at = title.find(untitled); at != std::wstring::npos)
            taken.insert(std::wcstol(title.c_str() + at + untitled.size(), nullptr, 10));
    }
    int number = 1;
    while (taken.contains(number))
        ++number;
    return Format(L"%s%d", untitled, number);
}
