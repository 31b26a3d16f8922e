// How the user stops an import that takes long.
#pragma once

#include <functional>

// While it lives, the importers of this thread ask its question now and then, and give up with nothing at a yes.
class ImportCancelScope {
public:
    explicit ImportCancelScope(std::function<bool()> is_cancelled);
    ~ImportCancelScope();
    ImportCancelScope(const ImportCancelScope&) = delete;
    ImportCancelScope& operator=(const ImportCancelScope&) = delete;

private:
    std::function<bool()> outer_;
};

bool IsImportCancelled();
