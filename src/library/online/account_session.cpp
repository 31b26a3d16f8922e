#include "library/online/account_session.h"

#include "formats/native/scratch_folder.h"
#include "foundation/app_folders.h"
#include "foundation/crypto/rsa.h"
#include "foundation/crypto/sealed_buffer.h"
#include "foundation/encodings/base64_codec.h"
#include "foundation/encodings/bit_reader.h"
#include "foundation/file_names.h"
#include "foundation/settings/preferences.h"
#include "foundation/user_folders.h"
#include "library/online/download_queue.h"
#include "library/online/online_account.h"
#include "library/online/online_service.h"
#include "platform/system/files.h"
#include "platform/windows/window.h"
#include "web/internet_http.h"

#include <algorithm>
#include <charconv>

using namespace online_code;
using Session = CVX_VornOnlineAccountSession;

namespace {

constexpr size_t longest_reply = 32 << 20;

// Nothing when the text doesn't begin with a digit, or the number is beyond all reason.
std::optional<int32_t> LeadingNumber(std::string_view text)
{
    uint32_t number = 0;
    const bool read = std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc();
    return read && number <= 1'000'000'000 ? std::optional(static_cast<int32_t>(number)) : std::nullopt;
}

// Of "150;2;7;9". Empty unless the reply begins with a number.
std::vector<uint32_t> SplitNumbers(std::string_view reply)
{
    std::vector<uint32_t> numbers;
    if (!LeadingNumber(reply))
        return numbers;
    for (size_t start = 0; start < reply.size();) {
        const std::string_view part = reply.substr(start, reply.find(';', start) - start);
        if (part.find_first_not_of(" \r\n") != part.npos)
            numbers.push_back(LeadingNumber(part).value_or(0));
        start += part.size() + 1;
    }
    return numbers;
}

std::string ListIds(const char* count_key, const char* ids_key, const Session::Ids& ids)
{
    std::string text = count_key + std::to_string(ids.size());
    for (size_t i = 0; i < ids.size(); i++)
        text += (i ? ";" : ids_key) + std::to_string(ids[i]);
    return text;
}

int Percent(double now, double total)
{
    return total > 0 ? static_cast<int>(std::clamp(now / total * 100, 0.0, 100.0)) : 0;
}

bool IsWholeReply(const CVX_InternetHttp& client)
{
    return client.GetResult().error == 0 && client.GetResult().status == 200;
}

void CollectReply(CVX_InternetHttp& client, std::string& reply)
{
    client.on_data = [&client, &reply](std::string_view bytes) {
        if (reply.append(bytes).size() > longest_reply)
            client.Cancel();
    };
}

int32_t CodeOfLogin(std::string_view reply)
{
    constexpr size_t shortest_record = 5;
    if (reply.size() >= shortest_record)
        return AccountRecord::Read(reply) ? Success : BadRecord;
    switch (const int32_t number = LeadingNumber(reply).value_or(0)) {
    case 14: return WrongPassword;
    case 222: return NotActivated;
    case 333: return Refused;
    default: return NoReply + number;
    }
}

} // namespace

std::optional<AccountRecord> AccountRecord::Read(std::string_view account_data)
{
    CVX_BitReaderLittleEndian reader;
    reader.OpenMemory(CVX_Base64Codec::Decode(account_data));
    if (reader.ReadBytes(4) != "VACC")
        return std::nullopt;
    AccountRecord record;
    record.user_number = reader.ReadUInt32();
    record.user_id = FromUtf8(reader.ReadBytes(reader.ReadUInt16()));
    const size_t key_size = reader.ReadUInt16();
    record.public_key = reader.ReadBytes(key_size);
    return key_size > 0 && record.public_key.size() == key_size ? std::optional(record) : std::nullopt;
}

// ---- What all requests have in common ----

Session::Client Session::GetClient() const
{
    const std::lock_guard lock(client_mutex_);
    return client_;
}

void Session::SetClient(Client client)
{
    const std::lock_guard lock(client_mutex_);
    client_ = std::move(client);
}

std::optional<AccountRecord> Session::GetRecord() const
{
    std::optional<AccountRecord> record;
    RunOnUserInterface([&] { record = account_.GetRecord(); });
    return record;
}

std::string Session::UserToken(const AccountRecord& record)
{
    return std::to_string(uint64_t{record.user_number} + user_number_offset);
}

void Session::Prepare(CVX_InternetHttp& client, std::string_view page, Progress& progress)
{
    client.SetUrl(ToUtf8(GetOnlineService().address) + "/account/share/", page);
    client.standstill = GetOnlineService().standstill;
    client.on_progress = [&client, &progress](const HttpProgress&) {
        if (progress.cancelled)
            client.Cancel();
    };
}

std::string Session::Post(CVX_InternetHttp& client, std::string_view page, std::string_view body, Progress& progress)
{
    const std::lock_guard lock(request_mutex_);
    std::string reply;
    Prepare(client, page, progress);
    CollectReply(client, reply);
    client.SetPostFields(body); // the server expects the "+" of Base64 as it is
    client.Request(0, HttpRequestFlag::ReportProgress);
    return IsWholeReply(client) ? reply : std::string();
}

std::string Session::PostFile(CVX_InternetHttp& client, std::string_view page,
                              std::vector<CVX_InternetHttpFormField> fields, const CVX_FilePath& file,
                              const UploadRecord& record, Progress& progress)
{
    fields.push_back({L"vornid", record.server_id});
    if (record.replace)
        fields.push_back({L"replace", L"1"});
    fields.push_back({L"upload_file1", file.GetPath(), CVX_InternetHttpFormField::Kind::File});
    fields.push_back({L"submit", L"send"});
    progress.SetRange(0, 100);
    progress.SetPosition(0);

    const std::lock_guard lock(request_mutex_);
    std::string reply;
    Prepare(client, page, progress);
    CollectReply(client, reply);
    client.on_progress = [&progress, watch = client.on_progress](const HttpProgress& now) {
        watch(now);
        if (const int percent = Percent(now.uploaded, now.upload_total); percent != progress.GetPosition())
            progress.SetPosition(percent);
    };
    client.form_fields = std::move(fields);
    client.PostForm(0);
    return IsWholeReply(client) ? reply : std::string();
}

// ---- Signing in ----

int32_t Session::SendLogin(std::wstring_view user_name, std::wstring_view password, Progress& progress,
                           std::string& reply)
{
    Reset();
    const Client client = std::make_shared<CVX_InternetHttp>();
    if (user_name.empty() || password.empty() || GetOnlineService().address.empty() || !client->Open())
        return NoReply;
    {
        const std::lock_guard lock(request_mutex_);
        log_.file = PathInside(GetAppFolderSet().logs, L"VORN_oxbrimlog.txt");
        log_.Write("LoginRequest");
    }
    client->log = &log_;
    reply = Post(*client, "share_login.php", "v1=" + BuildLoginToken(user_name, password), progress);
    const int32_t code = progress.cancelled ? Cancelled : CodeOfLogin(reply);
    if (code == Success)
        SetClient(client);
    return code;
}

int32_t Session::Login(std::wstring_view user_name, std::wstring_view password, Progress& progress)
{
    std::string reply;
    int32_t code = SendLogin(user_name, password, progress, reply);
    if (code != Success)
        return code;
    RunOnUserInterface([&] {
        if (progress.cancelled)
            code = Cancelled;
        else if (!account_.SaveLogin(user_name, password, reply))
            code = NotSaved;
    });
    if (code != Success)
        Reset();
    return code;
}

int32_t Session::LoginWithSavedCredentials(Progress& progress)
{
    PreferenceValues::Account saved;
    RunOnUserInterface([&] {
        if (account_.GetRecord())
            saved = GetPreferences().accounts[account_.GetKind()];
    });
    if (saved.user_name.empty())
        return WrongPassword; // there is none
    std::string reply;
    return SendLogin(saved.user_name, saved.password, progress, reply);
}

// ---- Purchases ----

std::optional<int32_t> Session::SyncCheck(ContentTypes kinds, const Ids& designs, const Ids& projects,
                                          CVX_VornDownloadQueue& queue, Progress& progress)
{
    using enum ContentType;
    constexpr ContentTypes kinds_of_designs = Designs | Fonts | Patterns | SecondGenerationDesigns;
    const Client client = GetClient();
    if (!client)
        return std::nullopt;
    const std::string body = (kinds.Has(kinds_of_designs) ? ListIds("v1=", "&v2=", designs) : "") +
                             (kinds.Has(Projects) ? ListIds("&v3=", "&v4=", projects) : "");
    const std::string reply = Post(*client, "share_sync_check.php", body, progress);
    bool accepted = reply == "0"; // nothing is missing
    RunOnUserInterface([&] { accepted = accepted || queue.ParseOrderReply(reply); });
    return accepted ? Success : reply.empty() ? NoReply : BadReply;
}

int32_t CVX_VornOnlineAccountSessionDownload::Download(CVX_VornDownloadItem& item, Progress& progress)
{
    static std::atomic<int> download_count = 0;
    const Client client = GetClient();
    const std::optional<AccountRecord> record = GetRecord();
    if (!client || !record)
        return NoAccount;

    const CVX_FilePath folder = GetOwnTempFilePath(Format(L"download_%d", ++download_count));
    CVX_FilePath path;
    FileReplacement file;
    std::string refusal; // what comes without a file's name
    Prepare(*client, "share_download.php", progress);
    client->on_progress = [&progress, watch = client->on_progress](const HttpProgress& now) {
        watch(now);
        progress.SetPosition(Percent(now.downloaded, now.download_total));
    };
    client->on_data = [&](std::string_view bytes) {
        const std::optional<std::wstring> name =
            path.IsEmpty() ? client->GetContentDispositionFileName() : std::nullopt;
        if (name && folder.CreateFolder()) {
            path = PathInside(folder, CleanWholeFileName(*name));
            if (path.GetExtension().empty()) // the library goes by it
                path.SetExtension(CleanFileName(item.type));
            file.Open(path.GetPath());
        }
        if (path.IsEmpty() ? refusal.append(bytes).size() > longest_reply : !file.Write(bytes))
            client->Cancel();
    };
    client->SetPostFields("v1=" + UserToken(*record) + "&v2=" + std::to_string(item.id) +
                          "&v3=" + std::to_string(item.code) + "&v4=" + ToUtf8(item.type));
    client->Request(0, HttpRequestFlag::CollectHeaders | HttpRequestFlag::ReportProgress);

    if (IsWholeReply(*client) && file.IsOpen() && file.Commit()) {
        item.file = path;
        return Success;
    }
    file.Discard();
    folder.RemoveFolder();
    return progress.cancelled                            ? Cancelled
           : LeadingNumber(refusal) == NotPurchased      ? NotPurchased
           : client->GetResult().status == NoLongerThere ? NoLongerThere
                                                         : NoReply;
}

// ---- Publishing ----

std::optional<int32_t> Session::UploadCheck(int output_type, const std::vector<std::wstring>& titles, Ids& known,
                                            Progress& progress)
{
    const Client client = GetClient();
    const std::optional<AccountRecord> record = GetRecord();
    if (!client || !record || titles.empty())
        return std::nullopt;
    std::string body =
        "v1=" + CVX_Base64Codec::Encode("s1@" + UserToken(*record) + ":s2@" + std::to_string(output_type) + ":s5@" +
                                        std::to_string(titles.size()));
    for (size_t i = 0; i < titles.size(); i++)
        body += "&t" + std::to_string(i + 1) + "=" + CVX_Base64Codec::Encode(ToUtf8(titles[i]));

    const Ids numbers = SplitNumbers(Post(*client, "share_uploadcheck.php", body, progress));
    if (numbers.empty())
        return BadReply;
    if (numbers.size() >= 2 && numbers[0] == AlreadyUploaded) {
        if (numbers[1] != numbers.size() - 2)
            return BadReply;
        known.assign(numbers.begin() + 2, numbers.end());
    }
    return static_cast<int32_t>(numbers[0]);
}

std::optional<int32_t> Session::UploadDesigns(const CVX_FilePath& package, const UploadRecord& upload,
                                              Progress& progress)
{
    const Client client = GetClient();
    const std::optional<AccountRecord> record = GetRecord();
    const std::optional<std::string> random = MakeRandomBytes(CipherKey().size());
    if (!client || !record || !random)
        return std::nullopt;

    std::string digits;
    CipherKey key; // of this upload alone
    for (size_t i = 0; i < key.size(); i++)
        digits += static_cast<char>(key[i] = "0123456789ABCDEF"[(*random)[i] & 0xF]);
    const std::optional<RsaPublicKey> public_key = LoadRsaKey(record->public_key, RsaKeyForm::Wrapped);
    const std::optional<std::string> sealed_key = public_key ? RsaEncrypt(digits, *public_key) : std::nullopt;
    const ScratchFolder folder;
    const CVX_FilePath sealed = PathInside(folder.path, L"vornu.vornz");
    if (!sealed_key || folder.path.IsEmpty() || !EncryptFile(key, package, sealed))
        return std::nullopt;

    const std::string reply =
        PostFile(*client, "share_upload3.php",
                 {{L"userid", record->user_id}, {L"vorn", FromUtf8(CVX_Base64Codec::Encode(*sealed_key))}}, sealed,
                 upload, progress);
    switch (const int32_t number = LeadingNumber(reply).value_or(0)) {
    case 0: return reply == "0" ? Success : BadReply;
    case 222: return Cancelled;
    case 333: return UploadRefused;
    case 555: return BadReply;
    default: return BadReply + number;
    }
}

// ---- Sharing ----

std::optional<int32_t> Session::UploadProjectCheck(std::wstring_view title, Progress& progress)
{
    const Client client = GetClient();
    const std::optional<AccountRecord> record = GetRecord();
    if (!client || !record)
        return std::nullopt;
    const std::string token = CVX_Base64Codec::Encode("s1@" + UserToken(*record) + ":s5@" + ToUtf8(title));
    return LeadingNumber(Post(*client, "share_uploadprojcheck.php", "v1=" + token, progress)).value_or(BadReply);
}

std::optional<int32_t> Session::UploadProject(const CVX_FilePath& package, const UploadRecord& upload,
                                              Progress& progress)
{
    const Client client = GetClient();
    const std::optional<AccountRecord> record = GetRecord();
    if (!client || !record || !package.Exists())
        return std::nullopt;
    const std::string reply =
        PostFile(*client, "share_uploadproj.php", {{L"userid", record->user_id}}, package, upload, progress);
    switch (const int32_t number = LeadingNumber(reply).value_or(BadReply)) {
    case 222: return Cancelled;
    case 333: return UploadRefused;
    case 555: return Success; // for projects alone
    default: return number;
    }
}
