// What is known of a project beside its pages: notes, help, and what sharing it needs.
#pragma once

#include "foundation/file_path.h"
#include "foundation/wide_buffer.h"

#include <array>
#include <cstdint>
#include <vector>

class CVX_Image;

enum class ProjectCutType : int32_t { Cut = 0, PrintAndCut = 1, Pattern = 2, Font = 3, Draw = 4 };
enum class ProjectHelpType : int32_t { None = 0, Text = 1, Html = 2 };
enum class VideoType : int32_t { Direct = 0, VideoSite = 1 }; // a link to the file, or a page of the video site

struct CVX_VornProjectPicture {
    enum Kind : int32_t { Picture = 0, Video = 1 };

    bool SetFile(const CVX_FilePath& picture);  // false when it is none
    bool LoadPicture(CVX_Image& picture) const; // with 24 bits; that of a video is dark under a play mark

    CVX_FilePath file; // of a video its still picture
    Kind kind = Picture;
    VideoType video_type = VideoType::VideoSite;
    CVX_WideBuffer video_reference;
    CVX_WideBuffer name;
    int32_t video_width = 320, video_height = 240;
    bool required = false; // the project's own preview
};

struct CVX_VornProjectInfo {
    void Clear(); // the required picture stays
    bool HasNotes() const;

    // Pictures. The required one can be replaced, but not removed.
    bool SetRequiredPicture(const CVX_FilePath& file);
    bool AddPicture(const CVX_FilePath& file);
    bool RemovePicture(int index);
    void RemoveOptionalPictures();
    bool MovePictureUp(int index);
    bool MovePictureDown(int index);

    int32_t status = 0; // why no package could be made; nothing sets it
    CVX_FilePath document_file;
    ProjectCutType cut_type = ProjectCutType::Cut;
    CVX_WideBuffer title, author, category;
    std::array<CVX_WideBuffer, 4> keywords;
    CVX_WideBuffer description, email, website, notes;
    int32_t online_id = 0;           // 0 unless it was shared
    std::array<int32_t, 4> prices{}; // personal use, up to 200, up to 1000, unlimited
    std::vector<CVX_VornProjectPicture> pictures;
    ProjectHelpType help_type = ProjectHelpType::None;
    CVX_WideBuffer help_text;
    CVX_FilePathList help_files;
    CVX_FilePath upload_package;
};
