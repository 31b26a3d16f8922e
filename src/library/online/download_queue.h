// What the user has bought: read from the store's orders, fetched one after the other, and filed in his folders.
#pragma once

#include "foundation/file_path.h"
#include "foundation/publish_progress.h"
#include "platform/system/threads.h"

#include <list>

class CVX_VornOnlineAccount;
class CVX_XmlElement;
class CVX_XmlWriter;

struct CVX_VornDownloadItem {
    enum class State { Waiting = 0, Running = 1, Done = 2, Failed = 3, Cancelled = 4 };

    bool Read(const CVX_XmlElement& element); // of an order; false when something is missing
    void Write(CVX_XmlWriter& order) const;

    uint32_t buyer = 0; // the number of the user whose order it was
    uint32_t id = 0, code = 0, third_number = 0;
    std::wstring name, type, category, collection, artist;
    CVX_FilePath file; // once it is done
    State state = State::Waiting;
    int32_t result = 0; // of its last download: see online_code
};

// Moves an order of the store to where TakeUpOrders finds it, in this run or a later one. Where it is now.
CVX_FilePath KeepOrder(CVX_FilePath file);

// For the user-interface thread, on which the items change and the callback is called. Transfers run on a worker.
class CVX_VornDownloadQueue {
public:
    using Item = CVX_VornDownloadItem;

    explicit CVX_VornDownloadQueue(CVX_VornOnlineAccount& account) : account_(account) {}
    ~CVX_VornDownloadQueue();

    // Orders, which only the account that they were made for can read. False adds nothing.
    bool ReadOrderFile(const CVX_FilePath& file);
    bool ParseOrderReply(std::string_view text);
    // Takes all but those that are here and not done. False when they couldn't be saved, though the queue is to last.
    bool MergeItems(CVX_VornDownloadQueue& other);

    // From now on what isn't done lasts from run to run. Takes up what the user who is signed in has left; what waits
    // for another user waits on the disk. Again whenever the user changes.
    void TakeUpOrders();

    // Downloading. Each item is followed by the next, until all are done or two in a row have failed.
    bool StartNext(); // the first that waits, else one that has failed. False when one runs or none is left
    bool StartItem(Item& item);
    void Stop(); // the running item ends as cancelled, soon
    bool IsRunning() const { return current_ != nullptr; }
    int GetPercentage() const { return progress_.GetPosition(); } // of the running item

    // The list. The running item stays.
    const std::list<Item>& GetItems() const { return items_; }
    bool RemoveItem(const Item& item);
    void PurgeFinished();

    CVX_VornOnlineAccount& GetAccount() const { return account_; }

    // Done, failed or cancelled. It may come in the middle of any wait: note it, and act later.
    std::function<void(const Item&)> OnItemFinished;

private:
    struct Progress : CVX_VornPublishProgress {
        int GetPosition() const override { return position; }
        void SetPosition(int percent) override { position = percent; }
        std::atomic<int> position = 0;
    };

    bool SaveRest() const;
    CVX_FilePath GetRestFile() const;

    Item* NextItem(const Item* after);
    Item Begin(Item& item);
    void Fetch(Item& item);
    std::optional<Item> OnDownloadFinished(const Item& finished); // the next one

    CVX_VornOnlineAccount& account_;
    std::list<Item> items_;
    bool lasts_ = false;
    Item* current_ = nullptr;
    int failures_ = 0; // in a row
    Progress progress_;
    Thread worker_;
};
