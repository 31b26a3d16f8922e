/*
 * Carries out uploads step by step and stops at the first step that fails, which the kind of the
 * outcome names. UploadDesigns signs in, checks the titles and only then packs, so duplicates cost
 * no packing. UploadProject builds its package before it signs in. With replace set, both leave
 * out the check.
 */
#include "library/publishing/uploads.h"

#include "formats/native/upload_package.h"
#include "resources/strings/online.h"

namespace {

using Kind = UploadOutcome::Kind;

int32_t SignIn(CVX_VornOnlineAccountSession& session, CVX_VornPublishProgress& progress)
{
    return session.IsReady() ? online_code::Success : session.LoginWithSavedCredentials(progress);
}

// No code means that no answer came. The outcome's code is then 0, just as for success, so callers
// must look at the kind to tell the two apart.
UploadOutcome OutcomeOf(std::optional<int32_t> code, Kind answered, Kind not_sent)
{
    return {code ? answered : not_sent, code.value_or(0)};
}

} // namespace

UploadOutcome UploadDesigns(CVX_VornOnlineAccountSession& session, CVX_VornPublishData& data,
                            const CVX_VornPublishItemSelection& items, bool replace, CVX_VornPublishProgress& progress)
{
    progress.SetTextById(text::PrepareForUpload);
    if (const int32_t code = SignIn(session, progress); code != online_code::Success)
        return {Kind::NotSignedIn, code};
    if (!replace) {
        std::vector<std::wstring> titles;
        // The titles keep the order of the items, since known refers to them by position.
        for (const CVX_VornPublishItem* item : items)
            titles.push_back(item->info.title.ToStdString());
        std::vector<uint32_t> known;
        const std::optional<int32_t> code =
            session.UploadCheck(static_cast<int>(data.GetOutputType()), titles, known, progress);
        // An empty optional also differs from Success, so a check without an answer ends here too,
        // as CheckNotSent.
        if (code != online_code::Success)
            return {code ? Kind::CheckAnswered : Kind::CheckNotSent, code.value_or(0), known};
    }

    // The archive to be sent lies in this folder, so it has to stay in scope until the upload has
    // returned.
    const ScratchFolder folder;
    if (folder.path.IsEmpty() || !data.Export(folder.path, ExportFlag::Bundle | ExportFlag::Archive, &items, progress))
        return {Kind::NotPacked, static_cast<int32_t>(data.last_error)};
    progress.SetTextById(text::Uploading);
    return OutcomeOf(session.UploadDesigns(data.made_files.front(), {.replace = replace}, progress), Kind::Sent,
                     Kind::NotSent);
}

UploadOutcome UploadProject(CVX_VornOnlineAccountSession& session, CVX_VornProjectInfo& info,
                            const CVX_FilePath& folder, bool replace, CVX_VornPublishProgress& progress)
{
    progress.SetTextById(text::PreparingData);
    if (!replace && !BuildUploadPackage(info, folder))
        return {Kind::NotPacked, info.status};
    progress.SetTextById(text::PrepareForUpload);
    if (const int32_t code = SignIn(session, progress); code != online_code::Success)
        return {Kind::NotSignedIn, code};
    if (!replace) {
        // A missing answer compares unequal to 0 as well; OutcomeOf then separates it from a
        // refusal.
        if (const std::optional<int32_t> code = session.UploadProjectCheck(info.title, progress); code != 0)
            return OutcomeOf(code, Kind::CheckAnswered, Kind::CheckNotSent);
    }
    progress.SetTextById(text::Uploading);
    return OutcomeOf(session.UploadProject(info.upload_package, {.replace = replace}, progress), Kind::Sent,
                     Kind::NotSent);
}
