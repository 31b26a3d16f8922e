#include "ui/canvas/picture_reader.h"

#include "document/pictures/picture_surfaces.h"

#include <algorithm>

struct PictureReader::Job {
    PictureCopy files;
    double scale;
    std::shared_ptr<PictureSurfaces> read = {};
};

bool PictureReader::Read(std::span<const CVX_VornObjectImage* const> images)
{
    if (thread_.IsRunning())
        return true;
    if (!jobs_)
        jobs_ = std::make_shared<std::vector<Job>>();
    for (Job& job : *jobs_) {
        const auto is_same = [&](const CVX_VornObjectImage* image) {
            return image->side_file.GetPath() == job.files.side_file.GetPath();
        };
        if (const auto image = std::ranges::find_if(images, is_same); job.read && image != images.end())
            (*image)->TakeRead(*job.read); // for all that share the file
    }
    jobs_ = std::make_shared<std::vector<Job>>();
    for (const CVX_VornObjectImage* image : images) {
        const double scale = image->GetCanvasScale();
        if (image->IsReadFor(scale))
            continue;
        const auto known = std::ranges::find(*jobs_, image->side_file.GetPath(),
                                             [](const Job& job) { return job.files.side_file.GetPath(); });
        if (known == jobs_->end())
            jobs_->push_back({PictureCopy(*image), scale});
        else
            known->scale = std::max(known->scale, scale);
    }
    const auto read = [jobs = jobs_] {
        for (Job& job : *jobs)
            job.read = job.files.ReadApart(job.scale);
    };
    return !jobs_->empty() && thread_.Start(read);
}
