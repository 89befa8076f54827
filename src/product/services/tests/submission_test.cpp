#include "product/services/submission.h"

#include "io/tests/http_server.h"
#include "presets/tests/thing.h"
#include "product/services/service_settings.h"

#include <regex>

namespace {

class Submission : public PresetTest {
protected:
    Submission() {
        ServiceSettings().host = server.Address("");
        ServiceSettings().checkCodeFactor = 2'000'003;
    }
    ~Submission() override { ServiceSettings() = {}; }

    std::string Body(size_t request) {
        const std::string text = server.Requests().at(request);
        EXPECT_EQ(text.substr(0, 24), "POST /submitnoteprog.php");
        return text.substr(text.find("\n\n") + 2);
    }

    HTTPServer server{{{HTTPServer::Reply("")}}};
};

} // namespace

TEST_F(Submission, CheckCodeWraps) {
    EXPECT_EQ(MakeSubmissionCheckCode(1000), "2000003000");
    EXPECT_EQ(MakeSubmissionCheckCode(2024), "-246961224");
}

TEST_F(Submission, SendsNotes) {
    EXPECT_THROW(SubmitNote("", "me@here"), TwException);
    EXPECT_TRUE(server.Requests().empty());
    SubmitNote("Hello & thanks", "");
    EXPECT_TRUE(std::regex_match(
        Body(0),
        std::regex("email=&text=Hello%20%26%20thanks&subject=OMBREL%20%28PROG%29&hash=[0-9A-F]{32}")));
}

TEST_F(Submission, SendsPresets) {
    Thing thing("Ombrel");
    thing.value = "7";
    const TwPresetAuthor author = {.name = "Ann", .notes = "soft"};
    const TwXMLItem submission = MakePresetSubmission(thing.presets, author);
    EXPECT_EQ(Text(submission),
              "<TESTINGPRESET><preset CurrentPresetIndex=\"0\" name=\"TEST Ann\" value=\"7\"/>"
              "<AUTHOR Name=\"Ann\">soft</AUTHOR></TESTINGPRESET>");
    SubmitPreset(submission, author);
    std::smatch parts;
    const std::string body = Body(0);
    ASSERT_TRUE(std::regex_match(
        body, parts,
        std::regex(
            "email=&text=TESTING%20PRESET%0AName%3A%20Ann%0ANotes%3A%20soft%0A&subject=OMBREL%20%28PRESET%29&"
            "hash=[0-9A-F]{32}&attachementname=Ombrelpresets[0-9]{4}%2D[0-9%ADF]+%2Exml&attachementhex=([0-"
            "9A-F]+)")))
        << body;
    TwXMLItem digits;
    digits.text = TwString::FromUtf8(parts[1].str());
    TwMemoryStream document;
    digits.ReadHexText(document, false);
    TwXMLItem sent;
    sent.Parse(document);
    EXPECT_EQ(Text(sent), Text(submission));
}
