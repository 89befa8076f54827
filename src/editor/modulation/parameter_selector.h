#pragma once

#include "gui/items/string_list.h"

class TwParameterTable;

/// Lets the user pick one of all parameters, with the temporary ones that hosts do not see. `chosen` gets its
/// number; the window, which the caller keeps, is closed by then.
std::unique_ptr<TwWindow> SelectParameter(TwWindow& owner, TwParameterTable& parameters, int current,
                                          std::function<void(int parameter)> chosen);
