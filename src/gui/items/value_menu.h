#pragma once

#include "gui/core/content.h"
#include "gui/core/window.h"

/// Lets the user choose one of the steps of a value, at the pointer or else below `at`: from a menu, or, when
/// there are many of which whole families begin with the same word, from a window with a column for each
/// family. Who keeps what this returns keeps it open; `chosen` may replace it.
std::unique_ptr<TwWindow> OpenValueMenu(TwControl& at, std::vector<TwContent> steps,
                                        std::function<void(int step)> chosen);

/// The column in which each step stands; empty for a plain menu.
std::vector<int> FindValueMenuColumns(const std::vector<TwString>& steps);
