#include "gui/system/clipboard.h"

#include "core/exception.h"
#include "io/memory_stream.h"

#include <cstring>

[[noreturn]] static void ThrowNoData() { throw TwException(Translate("No data present in clipboard.")); }

void CopyToClipboard(Gui& gui, const TwString& format, const TwWindowSystem::ClipboardData& data) {
    if (gui.GetSystem() && data && data->Size() > 0) gui.GetSystem()->SetClipboard(format, data);
}

void CopyToClipboard(Gui& gui, const TwString& text) {
    const std::string bytes = text.ToUtf8();
    auto data = TwWindowSystem::ClipboardData::Create(int(bytes.size()));
    if (!bytes.empty()) std::memcpy(data->WritableData(), bytes.data(), bytes.size());
    CopyToClipboard(gui, TwClipboardText, data);
}

void CopyToClipboard(Gui& gui, const TwString& format, const TwXMLItem& item) {
    TwMemoryStream stream;
    item.Write(stream, false, "utf-8");
    stream.Compact();
    CopyToClipboard(gui, format, stream.GetBuffer());
}

TwTask<TwWindowSystem::ClipboardData> ReadClipboard(Gui& gui, TwString format) {
    using Data = TwWindowSystem::ClipboardData;
    if (!gui.GetSystem()) ThrowNoData();
    Data data = co_await TwAnswer<Data>(
        [&](TwAnswer<Data>::Then then) { gui.GetSystem()->ReadClipboard(format, std::move(then)); });
    gui.NoteInput(); // other programs answer later
    if (!data || data->Size() == 0) ThrowNoData();
    co_return data;
}

TwTask<TwString> ReadClipboardText(Gui& gui) {
    const TwWindowSystem::ClipboardData data = co_await ReadClipboard(gui, TwClipboardText);
    co_return TwString::FromUtf8({reinterpret_cast<const char*>(data->Data()), size_t(data->Size())});
}

TwTask<TwXMLItem> ReadClipboardItem(Gui& gui, TwString format) {
    const TwWindowSystem::ClipboardData data = co_await ReadClipboard(gui, std::move(format));
    TwMemoryStream stream(data->Data(), data->Size());
    TwXMLItem item;
    if (!item.Parse(stream)) ThrowNoData();
    co_return item;
}
