#include "library/online/download_queue.h"

#include "formats/native/digi_file.h"
#include "foundation/app_folders.h"
#include "foundation/crypto/sealed_buffer.h"
#include "foundation/encodings/base64_codec.h"
#include "foundation/file_names.h"
#include "foundation/user_folders.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "foundation/xml/stream_reader.h"
#include "foundation/xml/writer.h"
#include "library/online/online_account.h"
#include "library/online/online_service.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <charconv>
#include <cwchar>
#include <set>
#include <utility>

using Queue = CVX_VornDownloadQueue;
using State = CVX_VornDownloadItem::State;

// ---- Orders ----

namespace {

bool ReadNumber(const CVX_XmlElement& element, const char* name, uint32_t& number)
{
    CVX_XmlNode node;
    if (!element.GetAttribute(name, node))
        return false;
    const std::string_view digits = node.GetUtf8();
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return true;
}

std::optional<CipherKey> KeyOfOrders(uint32_t user_number)
{
    const std::wstring& password = GetOnlineService().order_password;
    return password.empty() ? std::nullopt : DeriveKey(ToUtf8(password), std::to_string(user_number), 10);
}

// "length;" and as many characters of sealed Base64
std::string SealOrder(std::string_view xml, const CipherKey& key)
{
    const std::string text = CVX_Base64Codec::Encode(EncryptBuffer(key, xml).value_or(""));
    return std::to_string(text.size()) + ";" + text;
}

std::optional<std::string> OpenOrder(std::string_view text, uint32_t user_number)
{
    const std::optional<CipherKey> key = KeyOfOrders(user_number);
    const size_t mark = text.substr(0, 15).find(';');
    size_t length = 0;
    if (!key || mark == text.npos || std::from_chars(text.data(), text.data() + mark, length).ec != std::errc() ||
        length > text.size() - mark - 1)
        return std::nullopt;
    return DecryptBase64(text.substr(mark + 1, length), *key);
}

} // namespace

bool CVX_VornDownloadItem::Read(const CVX_XmlElement& element)
{
    ReadAttribute(element, "a", artist);
    ReadAttribute(element, "cn", collection);
    return ReadNumber(element, "i", id) && ReadNumber(element, "k", code) && ReadNumber(element, "s", third_number) &&
           ReadAttribute(element, "ft", type) && ReadAttribute(element, "c", category) &&
           ReadAttribute(element, "n", name) && id != 0;
}

void CVX_VornDownloadItem::Write(CVX_XmlWriter& order) const
{
    order.AppendRaw("<file i=\"").AppendUInt(id).AppendRaw("\" k=\"").AppendUInt(code);
    order.AppendRaw("\" s=\"").AppendUInt(third_number);
    for (const auto& [attribute, text] :
         {std::pair("ft", &type), {"c", &category}, {"n", &name}, {"a", &artist}, {"cn", &collection}}) {
        order.AppendRaw("\" ").AppendRaw(attribute).AppendRaw("=\"");
        order.WriteBufferText(*text);
    }
    order.AppendRaw("\"/>");
}

bool Queue::ParseOrderReply(std::string_view text)
{
    const std::optional<AccountRecord>& record = account_.GetRecord();
    const std::optional<std::string> xml = record ? OpenOrder(text, record->user_number) : std::nullopt;
    CVX_XmlReader reader(DocumentType::Refused);
    if (!xml || !reader.OpenMemory(*xml))
        return false;
    for (const CVX_XmlElement& order : CVX_XmlNodeList(reader.GetRoot())) {
        if (!order.IsNamed("salesorder"))
            continue;
        for (const CVX_XmlElement& element : CVX_XmlNodeList(order)) {
            Item item;
            item.buyer = record->user_number;
            if ((element.IsNamed("file") || element.IsNamed("project")) && item.Read(element))
                items_.push_back(std::move(item));
        }
        return true;
    }
    return false;
}

bool Queue::ReadOrderFile(const CVX_FilePath& file)
{
    constexpr uint64_t longest = 32 << 20;
    const std::optional<std::string> text = ReadWholeFile(file.GetPath(), longest);
    return text && ParseOrderReply(*text);
}

bool Queue::MergeItems(Queue& other)
{
    for (Item& item : other.items_) {
        if (std::ranges::none_of(items_,
                                 [&](const Item& own) { return own.id == item.id && own.state != State::Done; }))
            items_.push_back(std::move(item));
    }
    other.items_.clear();
    return SaveRest();
}

bool Queue::RemoveItem(const Item& item)
{
    const bool removed = &item != current_ && items_.remove_if([&](const Item& own) { return &own == &item; }) > 0;
    SaveRest();
    return removed;
}

void Queue::PurgeFinished()
{
    items_.remove_if([this](const Item& item) { return item.state == State::Done && &item != current_; });
}

// ---- From run to run ----

// Orders that wait, in files whose names begin with the number of the running copy that keeps them. It is there while
// there are any.
static CVX_FilePath GetOrdersFolder()
{
    return PathInside(GetAppFolderSet().product, L"Orders");
}

CVX_FilePath KeepOrder(CVX_FilePath file)
{
    static int count = 0;
    GetOrdersFolder().CreateFolder();
    file.MoveTo(PathInside(GetOrdersFolder(), Format(L"%d-new-%d.vornorder2", GetInstanceNumber(), ++count)), true);
    return file;
}

// An order of its own, which only this user opens
CVX_FilePath Queue::GetRestFile() const
{
    return PathInside(GetOrdersFolder(), Format(L"%d-%u.%s", GetInstanceNumber(), account_.GetRecord()->user_number,
                                                account_.GetKind() == SharingAccount ? L"vornorder2" : L"vornorder"));
}

bool Queue::SaveRest() const
{
    if (!lasts_ || !account_.GetRecord())
        return true;
    const uint32_t user = account_.GetRecord()->user_number;
    CVX_XmlWriterMemory order;
    order.Open({});
    order.AppendRaw("<reply><salesorder>");
    bool is_done = true;
    for (const Item& item : items_) {
        if (item.buyer != user || item.state == State::Done || item.result == online_code::NotPurchased)
            continue;
        item.Write(order);
        is_done = false;
    }
    order.AppendRaw("</salesorder></reply>");
    if (is_done) {
        const bool is_deleted = GetRestFile().Delete();
        GetOrdersFolder().RemoveFolder(); // unless another order waits
        return is_deleted;
    }
    GetOrdersFolder().CreateFolder();
    const std::optional<CipherKey> key = KeyOfOrders(user);
    return key && ReplaceWholeFile(GetRestFile().GetPath(), SealOrder(order.GetDocument(), *key));
}

void Queue::TakeUpOrders()
{
    lasts_ = true;
    const uint32_t user = account_.GetRecord() ? account_.GetRecord()->user_number : 0;
    if (current_ && current_->buyer != user)
        Stop();
    items_.remove_if([&](const Item& item) { return &item != current_ && item.buyer != user; });
    if (!account_.GetRecord())
        return;

    Queue left(account_);
    CVX_FilePathList read;
    const std::wstring extension = GetRestFile().GetExtension();
    for (const CVX_FilePath& file : ListFilesOfKind(GetOrdersFolder(), extension)) {
        const auto copy = static_cast<int32_t>(std::wcstol(file.GetFileName().c_str(), nullptr, 10));
        if ((copy == GetInstanceNumber() || !IsInstanceRunning(copy)) && left.ReadOrderFile(file))
            read.Add(file);
    }
    if (!MergeItems(left))
        return;
    for (const CVX_FilePath& file : read) {
        if (!IsSamePath(file, GetRestFile()))
            file.Delete();
    }
    GetOrdersFolder().RemoveFolder();
}

// ---- Filing ----

namespace {

bool HasType(const CVX_VornDownloadItem& item, std::initializer_list<std::wstring_view> types)
{
    return std::ranges::any_of(types, [&](std::wstring_view type) { return EqualsIgnoreCase(item.type, type); });
}

// Under its name, with a number when that is taken by a file that must stay.
template<class Test>
CVX_FilePath FindPlace(const CVX_FilePath& wanted, Test may_replace)
{
    for (int number = 1;; number++) {
        if (CVX_FilePath place = NumberFile(wanted, number); !place.Exists() || may_replace(place))
            return place;
    }
}

// The user may have worked on an earlier download of a project.
CVX_FilePath PlaceOfOther(const CVX_VornDownloadItem& item, const CVX_FilePath& folder)
{
    CVX_FilePath wanted = PathInside(folder, item.file.GetFileName());
    if (HasType(item, {L"vtel5"}))
        wanted.SetExtension(L"plenar");
    return FindPlace(wanted, [bytes = item.file.ReadAll()](auto& place) { return place.ReadAll() == bytes; });
}

std::set<uint32_t> ReadDesignIds(const CVX_FilePath& file) // of a package or a bundle
{
    if (CVX_VornDigiFile package; package.LoadFile(file))
        return {package.design_id};
    std::set<uint32_t> ids;
    if (CVX_VornDigiBundle bundle; bundle.LoadFile(file)) {
        for (const CVX_VornDigiFile& part : bundle.packages)
            ids.insert(part.design_id);
    }
    return ids;
}

// Two artists may have given their designs one name.
CVX_FilePath PlaceOfPackage(const CVX_VornDownloadItem& item, const CVX_FilePath& folder)
{
    return FindPlace(PathInside(folder, item.file.GetFileName()),
                     [&](auto& place) { return ReadDesignIds(place) == ReadDesignIds(item.file); });
}

CVX_FilePath PlaceOf(const CVX_VornDownloadItem& item)
{
    const CVX_VornAppFolderSet& folders = GetAppFolderSet();
    if (HasType(item, {L"vtel3", L"vtel4", L"vtel5"}))
        return PlaceOfOther(item, folders.project_downloads);
    if (HasType(item, {L"vornpat", L"vornpat2"}))
        return PlaceOfPackage(item, folders.pattern_downloads);
    if (HasType(item, {L"vornfont", L"vornfont2"}))
        return PlaceOfPackage(item, folders.font_downloads);
    if (HasType(item, {L"vornmat"}))
        return PlaceOfPackage(item, folders.my_mats);
    if (!HasType(item, {L"vorn", L"vorn2"}))
        return PlaceOfOther(item, folders.design_downloads);
    if (item.collection.empty())
        return PlaceOfPackage(item, folders.design_downloads);
    const CVX_FilePath collection =
        PathInside(folders.design_downloads, CleanFileName(Format(L"%s (%s)", item.collection, item.artist)));
    collection.CreateFolder();
    return PlaceOfPackage(item, collection);
}

bool IsReadable(const CVX_VornDownloadItem& item)
{
    const bool is_package =
        HasType(item, {L"vorn", L"vorn2", L"vornpat", L"vornpat2", L"vornfont", L"vornfont2", L"vornmat"});
    if (is_package)
        return !ReadDesignIds(item.file).empty();
    if (!HasType(item, {L"svg", L"vtel3", L"vtel4", L"vtel5"}))
        return true;
    CVX_XmlReaderSAX reader;
    const CVX_XmlSaxElement* root = reader.Open(item.file) ? reader.NextElement() : nullptr;
    return root && !root->IsNamed("html"); // a page that says what went wrong
}

bool FileItem(CVX_VornDownloadItem& item)
{
    const CVX_FilePath temporary = item.file;
    const CVX_FilePath place = IsReadable(item) ? PlaceOf(item) : CVX_FilePath();
    const bool filed = !place.IsEmpty() && item.file.MoveTo(place, true);
    if (!filed && !item.collection.empty())
        CVX_FilePath(place.GetFolder()).RemoveFolder(); // which was made for it
    temporary.Delete();
    CVX_FilePath(temporary.GetFolder()).RemoveFolder();
    return filed;
}

} // namespace

// ---- Downloading ----

Queue::~CVX_VornDownloadQueue()
{
    OnItemFinished = nullptr;
    Stop();
    worker_.Wait();
}

Queue::Item* Queue::NextItem(const Item* after)
{
    const auto waits = [](const Item& item) { return item.state == State::Waiting; };
    const auto missed = [](const Item& item) { return item.state == State::Failed || item.state == State::Cancelled; };
    const auto from = std::ranges::find_if(items_, [&](const Item& item) { return &item == after; });
    for (const auto next : {std::find_if(from, items_.end(), waits), std::ranges::find_if(items_, waits),
                            std::ranges::find_if(items_, missed)}) {
        if (next != items_.end())
            return &*next;
    }
    return nullptr;
}

bool Queue::StartNext()
{
    Item* next = NextItem(nullptr);
    return next && StartItem(*next);
}

Queue::Item Queue::Begin(Item& item)
{
    current_ = &item;
    item.state = State::Running;
    progress_.position = 0;
    return item;
}

bool Queue::StartItem(Item& first)
{
    if (current_)
        return false;
    worker_.Wait(); // it is leaving
    progress_.cancelled = false;
    failures_ = 0;
    const bool started = worker_.Start([this, item = std::optional(Begin(first))]() mutable {
        while (item) {
            Fetch(*item);
            RunOnUserInterface([&] { item = OnDownloadFinished(*item); });
        }
    });
    if (!started)
        std::exchange(current_, nullptr)->state = State::Failed;
    return started;
}

void Queue::Stop()
{
    progress_.cancelled = true;
}

// On the worker, with a copy of the item
void Queue::Fetch(Item& item)
{
    CVX_VornOnlineAccountSessionDownload session(account_);
    item.result = session.LoginWithSavedCredentials(progress_);
    if (item.result == online_code::Success)
        item.result = session.Download(item, progress_);
    if (item.result == online_code::Success && FileItem(item))
        item.state = State::Done;
    else
        item.state = item.result == online_code::Cancelled ? State::Cancelled : State::Failed;
}

std::optional<Queue::Item> Queue::OnDownloadFinished(const Item& finished)
{
    *current_ = finished;
    if (OnItemFinished)
        OnItemFinished(finished);
    SaveRest();
    const bool is_done = finished.state == State::Done;
    if (finished.result != online_code::NotPurchased)
        failures_ = is_done ? 0 : failures_ + 1;
    Item* next = NextItem(std::exchange(current_, nullptr));
    if (!next || progress_.cancelled || (!is_done && (failures_ > 1 || next->state != State::Waiting)))
        return std::nullopt;
    return Begin(*next);
}
