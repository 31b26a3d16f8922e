// A project with a page, and an undo history that keeps what edits tell it.
#pragma once

#include "design.h"
#include "document/project/project.h"

struct DesignPage : testing::Test {
    DesignPage() { project.SetCurrentPage(&page); }

    CVX_VornProject project;
    CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
    CVX_VornSelection& selection = page.selection;
    CVX_VornObjectRoot& root = page.Root();

    void Select(const ObjectLinks& objects)
    {
        selection.Clear();
        for (CVX_VornObject* object : objects)
            EXPECT_TRUE(selection.AddObject(object));
    }
};

class TestHistory : public CVX_UndoRecorder {
public:
    void ObjectAdded(CVX_VornObject& object) override
    {
        steps_.push_back([this, &object] { undone_.push_back(object.GetParent()->TakeChild(&object)); });
        ++added;
    }
    void DeleteObject(CVX_VornObject& object) override
    {
        CVX_VornObject* parent = object.GetParent();
        const int index = parent->IndexOfChild(&object);
        auto kept = std::make_shared<ObjectPtr>(parent->TakeChild(&object));
        steps_.push_back([parent, index, kept] { parent->InsertChild(std::move(*kept), index); });
        ++deleted;
    }
    void ObjectTransformed(CVX_VornObject& object) override { transformed.push_back(&object); }
    void AppearanceChanges(CVX_VornObject&) override {}
    void PropertyChanges(CVX_VornObject& object, Property) override { changed.push_back(&object); }
    void GlyphAdded(CVX_VornObject&) override {}
    void DeleteGlyph(CVX_VornObject&) override {}
    void TextChanges(CVX_VornObject&) override {}
    void ArchTextChanges(CVX_VornObject&) override {}
    void PageAdded(CVX_VornPage&) override { ++added; }
    void PageDeleted(std::unique_ptr<CVX_VornPage> page, int) override { pages.push_back(std::move(page)); }
    bool SavesWholePage() const override { return false; }

    void Undo()
    {
        while (!steps_.empty()) {
            steps_.back()();
            steps_.pop_back();
        }
    }

    int added = 0, deleted = 0;
    ObjectLinks transformed, changed;
    std::vector<std::unique_ptr<CVX_VornPage>> pages;

private:
    std::vector<std::function<void()>> steps_;
    std::vector<ObjectPtr> undone_;
};
