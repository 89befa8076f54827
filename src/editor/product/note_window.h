#pragma once

#include "gui/core/window.h"
#include "gui/system/task.h"

/// The form, for pictures of it.
std::unique_ptr<TwWindow> MakeNoteWindow(TwWindow& owner);

/// Lets the user write to the maker, and sends it. A note that does not arrive can be sent again.
TwTask<> WriteNoteToMaker(TwWindow& owner);
