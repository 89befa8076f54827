#pragma once

#include "core/string_list.h"

#include <string_view>
#include <xcb/xcb.h>

class X11Connection;

/// Files that are dragged from another program onto one of our windows.
class X11Drop {
public:
    explicit X11Drop(X11Connection& connection) : connection_(connection) {}

    /// False when the message is about something else.
    bool OnMessage(const xcb_client_message_event_t& message);

private:
    void OnEnter(const xcb_client_message_event_t& message);
    void OnPosition(const xcb_client_message_event_t& message);
    void OnDrop(const xcb_client_message_event_t& message);
    void Reply(int message, xcb_window_t window, bool accepted) const;

    X11Connection& connection_;
    xcb_window_t source_ = 0; // of the drag that is over us
    bool hasFiles_ = false, isWanted_ = false;
    int x_ = 0, y_ = 0; // in our window
};

/// The local files in a list of addresses.
TwStringList GetPathsOfAddresses(std::string_view addresses);
