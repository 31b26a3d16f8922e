// Reads the files of photographs on a thread of its own, while the window goes on.
#pragma once

#include "document/pictures/image_object.h"
#include "platform/system/threads.h"

#include <memory>
#include <span>

class PictureReader {
public:
    ~PictureReader() { thread_.Detach(); }

    // Whether it is at work; else `images` are as fine as the canvas needs them. To be asked again until then.
    bool Read(std::span<const CVX_VornObjectImage* const> images);

private:
    struct Job;

    Thread thread_;
    std::shared_ptr<std::vector<Job>> jobs_; // each of another file
};
