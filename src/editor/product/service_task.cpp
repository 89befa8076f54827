#include "editor/product/service_task.h"

#include "gui/system/gui.h"

namespace {

struct Listener : TwEventTarget {
    void OnFinished() { std::exchange(then, {})(true); } // which deletes this

    TwAnswer<bool>::Then then;
};

} // namespace

TwTask<int> RunServiceRequest(Gui& gui, TwServiceRequest::Work work) {
    Listener listener;
    TwServiceRequest request(std::move(work));
    request.eventProcessor = &gui.events;
    request.finished.Connect<&Listener::OnFinished>(&listener);
    co_await TwAnswer<bool>([&](TwAnswer<bool>::Then then) {
        listener.then = std::move(then);
        request.Start();
    });
    if (!request.GetError().IsEmpty()) throw TwException(request.GetError());
    co_return request.GetResult();
}
