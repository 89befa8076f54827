#include "platform/x11/x11_drop.h"

#include "core/file.h"
#include "platform/x11/x11_connection.h"

#include <algorithm>
#include <charconv>

static std::string Decode(std::string_view address) {
    std::string path;
    for (size_t i = 0; i < address.size(); ++i) {
        unsigned byte = 0;
        const char* const digits = address.data() + i + 1;
        const bool isCode = address[i] == '%' && i + 2 < address.size() &&
                            std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2;
        path += isCode ? char(byte) : address[i];
        if (isCode) i += 2;
    }
    return path;
}

TwStringList GetPathsOfAddresses(std::string_view addresses) {
    TwStringList paths;
    while (!addresses.empty()) {
        const size_t end = std::min(addresses.find_first_of("\r\n"), addresses.size());
        std::string_view line = addresses.substr(0, end);
        addresses.remove_prefix(std::min(end + 1, addresses.size()));
        if (!line.starts_with("file:")) continue;
        line.remove_prefix(5);
        if (line.starts_with("//")) line.remove_prefix(std::min(line.find('/', 2), line.size())); // the host
        const std::string path = Decode(line);
        if (path.starts_with('/') && path.find('\0') == std::string::npos)
            paths.Append(TwFile::NormalizePath(TwString::FromUtf8(path)));
    }
    return paths;
}

bool X11Drop::OnMessage(const xcb_client_message_event_t& message) {
    const auto is = [&](X11Connection::Atom atom) { return message.type == connection_.GetAtom(atom); };
    if (is(X11Connection::DragEnter))
        OnEnter(message);
    else if (is(X11Connection::DragPosition))
        OnPosition(message);
    else if (is(X11Connection::DragLeave))
        source_ = 0;
    else if (is(X11Connection::DragDrop))
        OnDrop(message);
    else
        return false;
    return true;
}

/// Up to three formats stand in the message itself.
void X11Drop::OnEnter(const xcb_client_message_event_t& message) {
    const uint32_t* words = message.data.data32;
    const xcb_atom_t files = connection_.GetAtom(X11Connection::AddressList);
    source_ = words[0];
    isWanted_ = false;
    hasFiles_ = std::find(words + 2, words + 5, files) != words + 5;
    if (hasFiles_ || !(words[1] & 1)) return;
    const auto types = connection_.ReadProperty(source_, X11Connection::DragTypes, XCB_ATOM_ATOM);
    if (!types || types->format != 32) return;
    const auto* first = static_cast<const xcb_atom_t*>(xcb_get_property_value(types.get()));
    const auto* last = first + types->value_len;
    hasFiles_ = std::find(first, last, files) != last;
}

void X11Drop::OnPosition(const xcb_client_message_event_t& message) {
    X11Window* const window = connection_.Find(message.window);
    if (!window || message.data.data32[0] != source_) return;
    const TwVector2DT<int> corner = window->GetScreenPosition();
    x_ = int(message.data.data32[2] >> 16) - corner.x;
    y_ = int(message.data.data32[2] & 0xFFFF) - corner.y;
    isWanted_ = hasFiles_ && window->client.OnFilesOver(x_, y_);
    Reply(X11Connection::DragStatus, message.window, isWanted_);
}

void X11Drop::OnDrop(const xcb_client_message_event_t& message) {
    if (message.data.data32[0] != source_) return;
    if (!isWanted_) return Reply(X11Connection::DragFinished, message.window, false);
    // Another drag may begin before the files have come.
    connection_.selections.Ask(
        connection_.GetAtom(X11Connection::DragSelection), connection_.GetAtom(X11Connection::AddressList),
        message.data.data32[2],
        [drop = *this, id = message.window](const TwWindowSystem::ClipboardData& data) {
            TwStringList paths;
            if (data)
                paths =
                    GetPathsOfAddresses({reinterpret_cast<const char*>(data->Data()), size_t(data->Size())});
            drop.Reply(X11Connection::DragFinished, id, !paths.IsEmpty());
            X11Window* const window = drop.connection_.Find(id);
            if (window && !paths.IsEmpty()) window->client.OnFilesDropped(paths, drop.x_, drop.y_);
        });
}

void X11Drop::Reply(int message, xcb_window_t window, bool accepted) const {
    xcb_client_message_event_t reply{};
    reply.response_type = XCB_CLIENT_MESSAGE;
    reply.format = 32;
    reply.window = source_;
    reply.type = connection_.GetAtom(X11Connection::Atom(message));
    const xcb_atom_t action = accepted ? connection_.GetAtom(X11Connection::DragCopy) : 0;
    const bool isStatus = message == X11Connection::DragStatus;
    uint32_t* words = reply.data.data32;
    words[0] = window;
    words[1] = accepted;
    words[isStatus ? 4 : 2] = action;
    connection_.SendEvent(source_, 0, reply);
}
