/*
 * Feeds made-up events to the host's queue and checks which ones come out, and in what form. The
 * host remembers held buttons and keys between calls, so the tests release what they pressed and
 * empty the queue with take_all before the next one starts.
 */
#include "platform/host/host.h"

#include <gtest/gtest.h>

// No window is open here: injected events take the same way as the desktop's.

using namespace canvora::host;

static Event event_of(Kind kind, uint8_t button = 1, uint32_t ms = 0)
{
    Event event;
    event.kind = kind;
    event.ms = ms;
    event.button = button;
    return event;
}

static Event key_event(Kind kind, uint16_t key, uint32_t ms)
{
    Event event;
    event.kind = kind;
    event.key = key;
    event.ms = ms;
    return event;
}

static std::vector<Kind> take_all()
{
    std::vector<Kind> kinds;
    for (Event event; next_event(event, 0);)
        kinds.push_back(event.kind);
    return kinds;
}

TEST(HostInput, ADragEndsWithItsOwnButton)
{
    inject(event_of(Kind::down, 1));
    take_all();
    inject(event_of(Kind::down, 2));
    inject(event_of(Kind::up, 2));
    EXPECT_TRUE(take_all().empty());
    inject(event_of(Kind::up, 1));
    inject(event_of(Kind::up, 1));
    EXPECT_EQ(take_all(), std::vector{Kind::up});
    inject(event_of(Kind::down, 1));
    // A second press without a release between them: the host puts an up before it, so that downs
    // and ups stay paired.
    inject(event_of(Kind::down, 1));
    EXPECT_EQ(take_all(), (std::vector{Kind::down, Kind::up, Kind::down})) << "a lost release is made up";
    inject(event_of(Kind::up, 1));
    take_all();
}

TEST(HostInput, AHeldKeyRepeatsWithoutReleases)
{
    inject(key_event(Kind::key, 2, 1000));
    take_all();
    // A release and a press with the same time, 1500, are a held key repeating: the release is
    // dropped and the press marked. Below, 40 ms lie between 1540 and 1580, so both count.
    inject(key_event(Kind::key_up, 2, 1500));
    inject(key_event(Kind::key, 2, 1500));
    Event event;
    ASSERT_TRUE(next_event(event, 0));
    EXPECT_EQ(event.kind, Kind::key);
    EXPECT_TRUE(event.repeat);
    inject(key_event(Kind::key_up, 2, 1540));
    inject(key_event(Kind::key, 2, 1580));      // pressed again
    EXPECT_EQ(take_all(), (std::vector{Kind::key_up, Kind::key}));
    inject(key_event(Kind::key_up, 2, 1600));
    take_all();
}

TEST(HostInput, TheFrameChangesOnlyWithItsResizeEvent)
{
    Event event;
    event.kind = Kind::resize;
    event.x = 40;
    event.y = 30;
    inject(event);
    take_all();
    ASSERT_EQ(frame().width, 40);
    // The last pixel of a 40 by 30 frame, index 1199. At width 60 the same place has index 1779,
    // so the rows must be copied one by one.
    frame().pixels[29 * 40 + 39] = 0x123456;
    event.x = 50;
    inject(event);
    event.x = 60;
    inject(event);
    EXPECT_EQ(frame().width, 40);
    EXPECT_EQ(take_all().size(), 1u) << "only the newest size counts";
    ASSERT_EQ(frame().width, 60);
    EXPECT_EQ(frame().pixels[29 * 60 + 39], 0x123456u);
}
