// Copying and pasting, within the plug-in and with other programs. Data has a format, which is a name that
// both sides know.
#pragma once

#include "gui/system/gui.h"
#include "gui/system/task.h"
#include "io/xml.h"

/// Nothing happens when there is nothing to copy.
void CopyToClipboard(Gui& gui, const TwString& format, const TwWindowSystem::ClipboardData& data);
void CopyToClipboard(Gui& gui, const TwString& text);
void CopyToClipboard(Gui& gui, const TwString& format, const TwXMLItem& item);

// Whoever has the data may be another program, or the host itself, which cannot answer while it waits for us.
// So these are tasks. They throw when there is nothing in that format.
TwTask<TwWindowSystem::ClipboardData> ReadClipboard(Gui& gui, TwString format);
TwTask<TwString> ReadClipboardText(Gui& gui);
TwTask<TwXMLItem> ReadClipboardItem(Gui& gui, TwString format);
