#include "document/project/page.h"

#include "document/project/project.h"

#include <array>

// New pages take them in turn.
static constexpr std::array<uint32_t, 6> PageColors = {0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF};

CVX_VornPage::CVX_VornPage(CVX_VornProject& project) : project_(project), id_(project.next_page_id++)
{
    ResetRoot();
    ++project.page_name_number;
}

CVX_VornPage::~CVX_VornPage()
{
    selection.Clear();
    selection.nodes.Clear();
}

void CVX_VornPage::SetName(const CVX_WideBuffer& name)
{
    if (name_ == name)
        return;
    name_ = name;
    ++ObjectChangeCounter;
}

void CVX_VornPage::SetColor(const CVX_VornColor& color)
{
    if (color_.Equals(color))
        return;
    color_ = color;
    ++ObjectChangeCounter;
}

void CVX_VornPage::ResetRoot()
{
    selection.Clear();
    selection.nodes.Clear();
    root_ = std::make_unique<CVX_VornObjectRoot>();
    root_->SetId(0);
    root_->SetPage(this);
    name_ = project_.GetDefaultPageName();

    const size_t color = static_cast<size_t>(project_.page_color_index) % PageColors.size();
    color_ = CVX_VornColor::FromColorRef(PageColors[color]);
    project_.page_color_index = static_cast<int32_t>((color + 1) % PageColors.size());
}

static void NumberFrom(CVX_VornObject& object, int32_t& number)
{
    object.order = ++number;
    for (const ObjectPtr& child : object.Children())
        NumberFrom(*child, number);
}

void CVX_VornPage::NumberObjects()
{
    int32_t number = 0;
    NumberFrom(*root_, number);
}

bool CVX_VornPage::CopyLayersFrom(const CVX_VornPage& other)
{
    const size_t count = other.Root().Children().size(); // the other page may be this one
    for (size_t i = 0; i < count; ++i)
        root_->AddChild(other.Root().Children()[i]->Clone());
    return true;
}

void CVX_VornPage::SetCanvas(ObjectPtr canvas)
{
    background[Canvas] = std::move(canvas);
    if (background[Canvas])
        background[Canvas]->SetPage(this);
    ShowCanvas(canvas_shown_);
}

void CVX_VornPage::ShowCanvas(bool show)
{
    canvas_shown_ = show;
    if (background[Canvas])
        background[Canvas]->SetVisible(show);
}
