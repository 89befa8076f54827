#pragma once

#include "io/tcp_client.h"

/// What a user sends to the maker.
struct TwNoteForm {
    TwString subject = {};
    TwString text = {};
    TwString email = {};
    TwString attachmentName = {}; ///< empty: there is none
    TwString attachment = {};
    bool attachmentIsHex = false;
};

/// Returns when the service has accepted the form; throws its answer otherwise. `check` is a text that both
/// sides know; it is never sent, only a digest of it with the subject and the address.
void SubmitNoteForm(const TwString& address, const TwNoteForm& form, const TwString& check,
                    const TwNetworkLimits& limits = {});
