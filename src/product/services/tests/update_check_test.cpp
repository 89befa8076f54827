#include "product/services/update_check.h"

#include "core/exception.h"
#include "core/tests/print.h"
#include "io/tests/http_server.h"
#include "product/services/service_settings.h"

#include <gtest/gtest.h>

TEST(UpdateCheck, TellsAnotherVersion) {
    const std::pair<const char*, const char*> replies[] = {
        {"OK\n7.11\n", "7.11"}, {"ok\n7.10", ""}, {"<html>", ""}, {"OK", "no answer"}, {"", "no answer"}};
    for (const auto& [reply, expected] : replies) {
        HTTPServer server{{{HTTPServer::Reply(reply)}}};
        ServiceSettings().host = server.Address("");
        TwString found = "no answer";
        try {
            found = FindNewerVersion(ServiceSettings().GetUpdateAddress(), "Ombrel & more", "7.10");
        } catch (const TwException&) {
        }
        EXPECT_EQ(found, TwString::Literal(expected)) << reply;
        EXPECT_TRUE(server.Requests().at(0).starts_with(
            "GET /updatecheck.php?cmd=check&product=Ombrel%20%26%20more "));
    }
    ServiceSettings() = {};
    EXPECT_EQ(GetDownloadAddress("A b").ToUtf8(),
              "http://www.tarnwell.example/updatecheck.php?cmd=redirect&product=A%20b");
}
