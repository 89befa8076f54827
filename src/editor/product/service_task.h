#pragma once

#include "gui/system/task.h"
#include "product/services/service_request.h"

class Gui;

/// Lets a task wait for the service while the editor goes on. Gives what the work returns, and throws what
/// the user has to be told.
///
/// Name the work first: GCC 12 destroys a closure twice that is made inside of `co_await`.
TwTask<int> RunServiceRequest(Gui& gui, TwServiceRequest::Work work);
