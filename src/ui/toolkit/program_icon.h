// An icon of the program's resources, for controls that draw themselves.
#pragma once

#include "platform/windows/pictures.h"

// Loaded when it is first drawn. One that is missing draws nothing.
class ProgramIcon {
public:
    explicit ProgramIcon(IconId id = {}, int size = 0) : id_(id), size_(size) {} // 0: the size that it was drawn for
    ~ProgramIcon() { DestroyIcon(icon_); }
    ProgramIcon(const ProgramIcon&) = delete;
    ProgramIcon& operator=(const ProgramIcon&) = delete;

    void Set(IconId id, int size = 0)
    {
        if (id == id_ && size == size_)
            return;
        DestroyIcon(icon_);
        icon_ = nullptr;
        id_ = id;
        size_ = size;
    }
    HICON Get() const
    {
        if (!icon_ && id_)
            icon_ = LoadIconW(GetProgramModule(), id_, size_, size_);
        return icon_;
    }

private:
    IconId id_;
    int size_;
    mutable HICON icon_ = nullptr;
};
