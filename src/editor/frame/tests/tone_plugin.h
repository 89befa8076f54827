#pragma once

#include "plugin/frame/frame.h"

#include <memory>

/// The second effect in the frame, as hosts get it.
std::unique_ptr<TwFrame> MakeTonePlugin();
