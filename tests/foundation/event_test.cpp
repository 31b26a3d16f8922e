/*
 * Checks how an event calls its handlers, and what the handlers may do to it meanwhile. An event
 * with one handler behaves differently from one with several, so the tests run both ways. Handlers
 * may fire, clear, refill or destroy the event they are called from, and their captures must live
 * until they return.
 */
#include "foundation/event.h"

#include <gtest/gtest.h>
#include <string>

TEST(Event, CallsHandlersInTheirOrder)
{
    TVX_Event<int, int> event;
    EXPECT_EQ(event.Fire(1), 0);
    EXPECT_FALSE(event.FireToAll(1));

    std::string calls;
    for (char name : {'a', 'b', 'c'}) {
        event.AddHandler([&calls, name](int value) {
            calls += name;
            return name + value;
        });
    }
    // Fire returns the last handler's result: 'c' + 1 is 'd'.
    EXPECT_EQ(event.Fire(1), 'd');
    EXPECT_TRUE(event.FireToAll(1));
    EXPECT_EQ(calls, "abcabc");
    event.enabled = false;
    EXPECT_EQ(event.Fire(1), 0);
    EXPECT_FALSE(event.FireToAll(1));
    event.enabled = true;
    event.Clear();
    event.Fire(1);
    EXPECT_EQ(calls, "abcabc");
}

TEST(Event, OnlyASingleHandlerMayFireAgain)
{
    TVX_Event<int> event;
    // Fire reaches a single handler even while the event is disabled, but FireToAll respects the
    // flag. With several handlers both respect it.
    event.enabled = false;
    int calls = 0;
    auto again = [&](int depth) {
        calls++;
        if (depth > 0)
            event.Fire(depth - 1);
    };
    event.AddHandler(again);
    event.Fire(3);
    // The handler fires again for the depths 3, 2, 1 and 0.
    EXPECT_EQ(calls, 4);
    EXPECT_FALSE(event.FireToAll(3));

    event.enabled = true;
    event.AddHandler(again);
    event.Fire(3);
    // With two handlers an event that is being fired ignores a nested Fire, so each runs once: 4 +
    // 2.
    EXPECT_EQ(calls, 6);
}

TEST(Event, HandlersMayChangeTheEventOrEndIt)
{
    // Zero others tests the single handler, two others the walk over several.
    for (int others : {0, 2}) {
        auto event = std::make_unique<TVX_Event<int>>();
        int calls = 0;
        std::string text(100, 'x'); // freed with the handler
        event->AddHandler([&, text](int) {
            event->Clear();
            // A handler added during a walk waits for the next Fire, so it does not add its 100
            // yet.
            event->AddHandler([&](int) { calls += 100; });
            // Clear has already removed this handler, yet its captured text must still be
            // readable.
            calls += text.size() == 100;
        });
        for (int i = 0; i < others; i++)
            event->AddHandler([&](int) { calls++; });
        event->Fire(0);
        EXPECT_EQ(calls, 1 + others); // the walk went on
        event->Fire(0);
        EXPECT_EQ(calls, 101 + others);

        event->Clear();
        event->AddHandler([&, text](int) {
            event.reset();
            calls = static_cast<int>(text.size());
        });
        // Once the event is gone the walk must stop; one of these running would turn the result
        // into -1.
        for (int i = 0; i < others; i++)
            event->AddHandler([&](int) { calls = -1; });
        event->Fire(0);
        EXPECT_EQ(calls, 100);
    }
}
