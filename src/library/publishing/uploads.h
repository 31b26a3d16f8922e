// The steps of an upload: signing in where that is needed, the check of the titles, packing and sending. On a worker.
#pragma once

#include "library/online/account_session.h"
#include "library/publishing/publish_data.h"

struct UploadOutcome {
    enum class Kind {
        Sent = 0,          // the code is the server's answer
        NotPacked = 1,     // the code is an item's error, if any
        CheckAnswered = 4, // with a code other than 0
        NotSignedIn = 5,   // the code is the login's
        CheckNotSent = 7,
        NotSent = 8,
    };
    bool IsDuplicate() const { return kind == Kind::CheckAnswered && code == online_code::AlreadyUploaded; }

    Kind kind = Kind::Sent;
    int32_t code = 0;
    std::vector<uint32_t> known{}; // of duplicate designs: their positions among the items
};

// What replaces isn't checked again. A project that replaces is sent in the package of the run before.
UploadOutcome UploadDesigns(CVX_VornOnlineAccountSession& session, CVX_VornPublishData& data,
                            const CVX_VornPublishItemSelection& items, bool replace, CVX_VornPublishProgress& progress);
UploadOutcome UploadProject(CVX_VornOnlineAccountSession& session, CVX_VornProjectInfo& info,
                            const CVX_FilePath& folder, bool replace, CVX_VornPublishProgress& progress);
