#include "product/services/service_request.h"

#include "core/exception.h"
#include "product/services/service_settings.h"

#include <exception>

TwServiceRequest::TwServiceRequest(Work work) : work_(std::move(work)), limits_(ServiceSettings().limits) {}

TwServiceRequest::~TwServiceRequest() {
    stop_.request_stop();
    StopAndWait();
}

int TwServiceRequest::Run() {
    limits_.stop = stop_.get_token();
    try {
        result_ = work_(limits_);
    } catch (const TwException& error) {
        error_ = error.message;
    } catch (const std::exception& error) {
        error_ = TwString::FromUtf8(error.what());
    }
    return result_;
}
