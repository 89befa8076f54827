#pragma once

class GuiWindow;

/// Hands a key that the host caught to a window of the editor: as a character, as a key, or as both. The
/// numbers of keys are those that both host interfaces share. False when it was of no use.
bool DeliverHostKey(GuiWindow& window, char16_t character, int hostKey, bool down);
