#pragma once
#include "platform/host/host.h"

#include <deque>

// Between the desktop's callbacks, which only append, and the program, which takes. Every
// press gets its release here, whatever the desktop forgets to send.

namespace canvora::host {

uint32_t steady_ms();

void append_event(Event event);
void append_plain(Kind kind, bool active = false);      // it happens now, and nothing else is to be told
// The frame was hidden or something else takes over: what is held counts as released now.
void release_button();
void release_lost_button();         // the mouse moves without a button; a pen that draws meanwhile goes on
void release_keys();

// A held key may repeat as release and press of the same moment. True, once, when the last
// event is such a release and no press has followed yet.
bool release_may_be_repeat();

const std::deque<Event>& waiting_events();
bool take_event(Event& out);

}  // namespace canvora::host
