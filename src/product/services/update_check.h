#pragma once

#include "io/tcp_client.h"

/// The newest version of a product when it is another one than the present; empty when there is nothing new.
/// Waits for the network, see `TwServiceRequest`, and throws when nobody answers. `address` is that of
/// `TwServiceSettings`.
TwString FindNewerVersion(const TwString& address, const TwString& product, const TwString& present,
                          const TwNetworkLimits& limits = {});

/// Where the browser finds it.
TwString GetDownloadAddress(const TwString& product);
