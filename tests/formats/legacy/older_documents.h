// Documents of the older versions, written by hand.
#pragma once

#include "document/design.h"
#include "document/project/project.h"
#include "formats/legacy/older_vtel.h"
#include "formats/native/vtel_versions.h"
#include "testing/disk.h"

// The kinds and names of what lies in it: "folder F{group{shape a}}"
inline std::string Tree(const CVX_VornObject& container)
{
    using enum CVX_VornObjectType;
    static const std::map<CVX_VornObjectType, std::string> kinds = {
        {Plain, "plain"}, {Group, "group"},   {Shape, "shape"},       {Text, "text"},
        {Image, "image"}, {Folder, "folder"}, {GroupPath, "on_path"}, {Rhinestones, "stones"}};
    std::string tree;
    for (const ObjectPtr& child : container.Children()) {
        tree += (tree.empty() ? "" : ",") + kinds.at(child->GetType());
        if (!child->name.IsEmpty())
            tree += " " + ToUtf8(child->name.ToStdString());
        if (!child->Children().empty() && child->GetType() != Text)
            tree += "{" + Tree(*child) + "}";
    }
    return tree;
}

inline void RegisterOnce()
{
    [[maybe_unused]] static const bool registered = (RegisterOlderVersions(), true);
}

struct OlderDocuments : testing::Test {
    OlderDocuments() { RegisterOnce(); }

    bool LoadText(const wchar_t* extension, const std::string& text, VtelLoadOptions options = 0)
    {
        const CVX_FilePath file(folder.Path(std::wstring(L"Design.") + extension));
        EXPECT_TRUE(file.WriteAll(text, true));
        return reader.Load(file, project, options);
    }
    // What stands inside the root element
    bool Load(const wchar_t* extension, const std::string& content, VtelLoadOptions options = 0)
    {
        return LoadText(extension,
                        R"(<xml version="1.0" encoding="UTF-8"><vornatel version_major="1" version_minor="1">)" +
                            content + "</vornatel></xml>",
                        options);
    }

    CVX_VornPage& Page() const { return *project.GetCurrentPage(); }
    CVX_VornObject& Object(std::initializer_list<int> places) const
    {
        CVX_VornObject* object = &Page().Root();
        for (const int place : places)
            object = object->Children().at(place).get();
        return *object;
    }

    TemporaryFolder folder;
    CVX_VornProject project;
    CVX_VornVtelReader reader;
};
