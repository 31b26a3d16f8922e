#include "library/online/download_queue.h"

#include "formats/native/digi_file.h"
#include "foundation/app_folders.h"
#include "foundation/crypto/sealed_buffer.h"
#include "foundation/file_names.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "library/online/online_account.h"
#include "library/online/online_service.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <charconv>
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

// "length;" and as many characters of sealed Base64
std::optional<std::string> OpenOrder(std::string_view text, uint32_t user_number)
{
    const std::wstring& password = GetOnlineService().order_password;
    const std::optional<CipherKey> key = DeriveKey(ToUtf8(password), std::to_string(user_number), 10);
    const size_t mark = text.substr(0, 15).find(';');
    size_t length = 0;
    if (password.empty() || !key || mark == text.npos ||
        std::from_chars(text.data(), text.data() + mark, length).ec != std::errc() || length > text.size() - mark - 1)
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
            if (Item item; (element.IsNamed("file") || element.IsNamed("project")) && item.Read(element))
                items_.push_back(std::move(item));
        }
        return true;
    }
    return false;
}

bool Queue::ReadOrderFile(const CVX_FilePath& file, bool delete_file)
{
    constexpr uint64_t longest = 32 << 20;
    const std::optional<std::string> text = ReadWholeFile(file.GetPath(), longest);
    if (!text || !ParseOrderReply(*text))
        return false;
    if (delete_file)
        file.Delete();
    return true;
}

void Queue::MergeItems(Queue& other)
{
    for (Item& item : other.items_) {
        if (std::ranges::none_of(items_,
                                 [&](const Item& own) { return own.id == item.id && own.state != State::Done; }))
            items_.push_back(std::move(item));
    }
    other.items_.clear();
}

bool Queue::RemoveItem(const Item& item)
{
    return &item != current_ && items_.remove_if([&](const Item& own) { return &own == &item; }) > 0;
}

void Queue::PurgeFinished()
{
    items_.remove_if([this](const Item& item) { return item.state == State::Done && &item != current_; });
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

// The user may have worked on an earlier download of the project.
CVX_FilePath PlaceOfProject(const CVX_VornDownloadItem& item)
{
    CVX_FilePath wanted = PathInside(GetAppFolderSet().project_downloads, item.file.GetFileName());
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

// None for a type that has no place in the library.
std::optional<CVX_FilePath> PlaceOf(const CVX_VornDownloadItem& item)
{
    const CVX_VornAppFolderSet& folders = GetAppFolderSet();
    if (HasType(item, {L"vtel3", L"vtel4", L"vtel5"}))
        return PlaceOfProject(item);
    if (HasType(item, {L"vornpat", L"vornpat2"}))
        return PlaceOfPackage(item, folders.pattern_downloads);
    if (HasType(item, {L"vornfont", L"vornfont2"}))
        return PlaceOfPackage(item, folders.font_downloads);
    if (HasType(item, {L"vornmat"}))
        return PlaceOfPackage(item, folders.my_mats);
    if (!HasType(item, {L"vorn", L"vorn2"}))
        return std::nullopt;
    if (item.collection.empty())
        return PlaceOfPackage(item, folders.design_downloads);
    const CVX_FilePath collection =
        PathInside(folders.design_downloads, CleanFileName(Format(L"%s (%s)", item.collection, item.artist)));
    collection.CreateFolder();
    return PlaceOfPackage(item, collection);
}

bool FileItem(CVX_VornDownloadItem& item)
{
    const std::optional<CVX_FilePath> place = PlaceOf(item);
    const CVX_FilePath temporary_folder(item.file.GetFolder());
    const bool filed = !place || item.file.MoveTo(*place, true);
    temporary_folder.RemoveFolder();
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
    Item* next = NextItem(std::exchange(current_, nullptr));
    if (!next || finished.state != State::Done || progress_.cancelled)
        return std::nullopt;
    return Begin(*next);
}
