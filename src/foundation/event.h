// Notices to whoever wants them.
#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

// Handlers that are called with one argument, in the order in which they were added, when the event fires. They leave
// only all together. A handler may add others, clear the event or destroy it: a Clear ends no walk that is under way,
// the event's destruction ends it after the current handler.
template<class Argument, class Result = void>
class TVX_Event {
public:
    using Handler = std::function<Result(Argument)>;

    TVX_Event() = default;
    ~TVX_Event()
    {
        if (walk_)
            walk_->event = nullptr;
    }
    TVX_Event(const TVX_Event&) = delete;
    TVX_Event& operator=(const TVX_Event&) = delete;

    void AddHandler(Handler handler) { handlers_.push_back(std::make_shared<Handler>(std::move(handler))); }
    void Clear() { handlers_.clear(); }
    bool IsEmpty() const { return handlers_.empty(); }

    // A single handler is called at once, even while the event is disabled or fires already. Several are called as by
    // FireToAll; the last one's result is returned.
    Result Fire(Argument argument)
    {
        if (handlers_.size() == 1) {
            const std::shared_ptr<Handler> only = handlers_.front();
            return (*only)(argument);
        }
        if (!CanWalk())
            return Result();
        Walk walk(*this);
        for (size_t i = 0; i + 1 < walk.handlers.size(); i++) {
            (*walk.handlers[i])(argument);
            if (!walk.event)
                return Result();
        }
        return (*walk.handlers.back())(argument);
    }

    // False, and nothing is called, when the event is disabled, fires already or has no handlers.
    bool FireToAll(Argument argument)
    {
        if (!CanWalk())
            return false;
        Walk walk(*this);
        for (const std::shared_ptr<Handler>& handler : walk.handlers) {
            (*handler)(argument);
            if (!walk.event)
                break;
        }
        return true;
    }

    bool enabled = true;

private:
    // One pass over the handlers as they were when it began; it outlives what they do to the event.
    struct Walk {
        explicit Walk(TVX_Event& fired) : event(&fired), handlers(fired.handlers_) { fired.walk_ = this; }
        ~Walk()
        {
            if (event)
                event->walk_ = nullptr;
        }
        Walk(const Walk&) = delete;
        Walk& operator=(const Walk&) = delete;

        TVX_Event* event; // none once it is destroyed
        const std::vector<std::shared_ptr<Handler>> handlers;
    };

    bool CanWalk() const { return enabled && !walk_ && !handlers_.empty(); }

    std::vector<std::shared_ptr<Handler>> handlers_;
    Walk* walk_ = nullptr; // while the event fires
};
