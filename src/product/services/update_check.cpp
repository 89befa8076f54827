#include "product/services/update_check.h"

#include "io/http_stream.h"
#include "product/services/service_settings.h"

TwString FindNewerVersion(const TwString& address, const TwString& product, const TwString& present,
                          const TwNetworkLimits& limits) {
    TwHTTPStream reply(limits);
    reply.OpenGet(SplitURL(address), {{"cmd", "check"}, {"product", product}});
    reply.Execute(1);
    TwString line;
    if (CompareNoCase(reply.LoadLine(line), "OK") != 0) return {};
    return CompareNoCase(reply.LoadLine(line), present) == 0 ? TwString() : line;
}

TwString GetDownloadAddress(const TwString& product) {
    return "http://" + ServiceSettings().GetUpdateAddress() + "?cmd=redirect&product=" + UrlEncode(product);
}
