// The requests of the account service, their replies, and the result codes that come of them.
#pragma once

#include "foundation/log_file.h"
#include "foundation/publish_progress.h"
#include "library/databases.h"

#include <memory>
#include <optional>
#include <vector>

class CVX_InternetHttp;
class CVX_VornDownloadQueue;
class CVX_VornOnlineAccount;
struct CVX_VornDownloadItem;
struct CVX_InternetHttpFormField;

// Besides these, the server's own numbers come through: as they are, or added to NoReply or BadReply.
namespace online_code {
enum : int32_t {
    Success = 0,
    NotActivated = 1,
    Refused = 2,
    NotSaved = 3,
    BadRecord = 4,
    NoConnection = 6,
    WrongPassword = 7,
    NoReply = 100, // to a login; a download that ended short
    AlreadyUploaded = 150,
    NoAccount = 152,
    NotPurchased = 156,
    NoLongerThere = 404, // a purchase
    BadReply = 1000,
    Cancelled = 1001, // also the first refusal of an upload
    UploadRefused = 1002,
};
} // namespace online_code

struct UploadRecord {
    std::wstring server_id{}; // of an earlier upload of the same content
    bool replace = false;
};

// What a login returns
struct AccountRecord {
    // From Base64: "VACC", the number in 32 bits, then the id (UTF-8) and the key (DER, X.509), each behind its length
    // in 16 bits; lowest bytes first.
    static std::optional<AccountRecord> Read(std::string_view account_data);

    uint32_t user_number = 0;
    std::wstring user_id;
    std::string public_key;
};

// Requests wait for their reply, so they are made on workers, and end early when `progress` is cancelled. They go one
// after the other and carry the cookies of the login. Their result is a code; none when they could not be sent.
class CVX_VornOnlineAccountSession {
public:
    using Progress = CVX_VornPublishProgress;
    using Ids = std::vector<uint32_t>;

    explicit CVX_VornOnlineAccountSession(CVX_VornOnlineAccount& account) : account_(account) {}

    // Signing in
    int32_t Login(std::wstring_view user_name, std::wstring_view password, Progress& progress); // and saves that
    int32_t LoginWithSavedCredentials(Progress& progress);
    bool IsReady() const { return GetClient() != nullptr; } // the last login has succeeded
    void Reset() { SetClient(nullptr); }

    // What the user has bought and lacks lands in the queue, which nobody else may use meanwhile.
    std::optional<int32_t> SyncCheck(ContentTypes kinds, const Ids& designs, const Ids& projects,
                                     CVX_VornDownloadQueue& queue, Progress& progress);

    // Publishing. With AlreadyUploaded, `known` gets the positions of those titles, from 0.
    std::optional<int32_t> UploadCheck(int output_type, const std::vector<std::wstring>& titles, Ids& known,
                                       Progress& progress);
    std::optional<int32_t> UploadDesigns(const CVX_FilePath& package, const UploadRecord& record, Progress& progress);

    // Sharing
    std::optional<int32_t> UploadProjectCheck(std::wstring_view title, Progress& progress);
    std::optional<int32_t> UploadProject(const CVX_FilePath& package, const UploadRecord& record, Progress& progress);

protected:
    using Client = std::shared_ptr<CVX_InternetHttp>;

    Client GetClient() const;
    std::optional<AccountRecord> GetRecord() const;
    static std::string UserToken(const AccountRecord& record);
    static void Prepare(CVX_InternetHttp& client, std::string_view page, Progress& progress);

    // The reply; empty unless it is whole and no error page.
    std::string Post(CVX_InternetHttp& client, std::string_view page, std::string_view body, Progress& progress);

private:
    void SetClient(Client client);
    int32_t SendLogin(std::wstring_view user_name, std::wstring_view password, Progress& progress, std::string& reply);
    std::string PostFile(CVX_InternetHttp& client, std::string_view page, std::vector<CVX_InternetHttpFormField> fields,
                         const CVX_FilePath& file, const UploadRecord& record, Progress& progress);

    CVX_VornOnlineAccount& account_;
    CVX_LogFile log_;
    mutable std::mutex client_mutex_;
    Client client_;
    std::mutex request_mutex_; // held for a whole transfer
};

// Each download signs in for itself, so that the account's own session stays free.
class CVX_VornOnlineAccountSessionDownload : public CVX_VornOnlineAccountSession {
public:
    using CVX_VornOnlineAccountSession::CVX_VornOnlineAccountSession;

    // Into a new temporary folder. The item gets its file only when all of it has arrived.
    int32_t Download(CVX_VornDownloadItem& item, Progress& progress);
};
