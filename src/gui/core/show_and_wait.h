#pragma once

#include "gui/core/window.h"
#include "gui/system/task.h"

/// Shows a window in front of its owner, inside of a task, which goes on with what the window ends with:
///
///     const TwModalValue result = co_await ShowAndWait(window);
///
/// Where there is no screen it counts as canceled.
inline TwAnswer<TwModalValue> ShowAndWait(TwWindow& window) {
    return TwAnswer<TwModalValue>([&window](TwAnswer<TwModalValue>::Then then) {
        if (!window.ShowModal(then)) then(TwModalValue::Cancel);
    });
}
