#pragma once

#include "core/thread.h"
#include "io/tcp_client.h"

#include <functional>

/// Talks to the service on a thread of its own, because servers may take long and editors must not.
///
///     request = std::make_unique<TwServiceRequest>([document = presets.document](const auto& limits) {
///         return ExchangeOnline(*document, ServiceSettings().GetExchangeAddress(), limits);
///     });
///     request->eventProcessor = &gui.events;
///     request->finished.Connect<&Window::OnExchanged>(this);
///     request->Start();
///
/// The work owns whatever it uses. Who no longer wants to hear of it deletes the request, which ends at once.
class TwServiceRequest final : public TwThread {
public:
    using Work = std::function<int(const TwNetworkLimits& limits)>;

    explicit TwServiceRequest(Work work);
    ~TwServiceRequest() override;

    // When it has finished.
    int GetResult() const { return result_; }
    /// What to tell the user; empty when all went well.
    const TwString& GetError() const { return error_; }

private:
    int Run() override;

    const Work work_;
    TwNetworkLimits limits_;
    std::stop_source stop_;
    int result_ = 0;
    TwString error_;
};
