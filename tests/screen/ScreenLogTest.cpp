// The log of the screen library, and its connection to the client's log.
#include <catch2/catch.hpp>
#include <regex>

#include "screen/runtime/Log.h"
#include "screen/runtime/LogWriter.h"
#include "screen/runtime/Runtime.h"
#include "support/LogLines.h"
#include "support/TestMachine.h"

namespace {

struct Heard {
    std::vector<std::string> narrow;
    std::vector<std::wstring> wide;
    bool isBusy = false;
    const CQDMLogRecord* last = nullptr;
    bool isOver = false;
};

class Writer final : public CQDMLogWriter {
public:
    Writer(Heard& heard, unsigned forms) : _heard(heard), _forms(forms) {}

    bool Write(const CQDMLogRecord& record) override {
        _heard.narrow.emplace_back(record.narrow.GetView());
        _heard.wide.emplace_back(record.wide.GetView());
        _heard.last = &record;
        return true;
    }
    void OnDetaching() override { _heard.isOver = true; }
    void Flush() override { _heard.isBusy = false; }
    bool IsIdle() override { return !_heard.isBusy; }
    unsigned GetTextForms() const override { return _forms; }

private:
    Heard& _heard;
    const unsigned _forms;
};

} // namespace

TEST_CASE("A log line of the screen library has the time, the level and the source in the chosen format") {
    constexpr unsigned both = CQDMLogWriter::WideText | CQDMLogWriter::NarrowText;
    Heard heard, others;
    {
        CQDMLogger logger(QDMLogLevel::Info);
        CHECK_FALSE(logger.AddWriter(nullptr));
        CHECK(logger.AddWriter(std::make_unique<Writer>(heard, both)));
        for (int i = 1; i < 10; ++i) CHECK(logger.AddWriter(std::make_unique<Writer>(others, both)));
        CHECK_FALSE(logger.AddWriter(std::make_unique<Writer>(heard, both)));

        CQDMLogger::LogA(&logger, QDMLogLevel::Debug, "Tag", "Facility", "too much");
        CQDMLogger::LogA(&logger, static_cast<QDMLogLevel>(9), "Tag", "Facility", "no such level");
        CQDMLogger::LogA(nullptr, QDMLogLevel::Error, "Tag", "Facility", "for nobody");
        CQDMLogger::LogA(&logger, QDMLogLevel::Warning, "ScrSrv", "CQDMUtility", "%d \u00FC", 7);
        CQDMLogger::LogInfo(&logger, L"Tag", nullptr, L"%s", L"\u00FC");
    }
    CHECK(heard.isOver);
    REQUIRE(heard.narrow.size() == 2);
    const std::string time = R"(\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3})";
    CHECK(std::regex_match(heard.narrow[0],
                           std::regex(time + " - Warning   -  - ScrSrv - CQDMUtility - 7 \u00FC\r\n")));
    CHECK(heard.wide[0].substr(23) == L" - Warning   -  - ScrSrv - CQDMUtility - 7 \u00FC\r\n");
    CHECK(std::regex_match(heard.narrow[1], std::regex(time + " - Info      -  - Tag -  - \u00FC\r\n")));

    Heard compact;
    CQDMLogger logger(QDMLogLevel::Trace, L"Name", true);
    logger.AddWriter(std::make_unique<Writer>(compact, CQDMLogWriter::NarrowText));
    CQDMLogger::LogA(&logger, QDMLogLevel::Trace, "", "", "x");
    CHECK(compact.narrow.at(0).substr(23) == " - Trace     - Name - x\r\n");
    CHECK(compact.wide.at(0).empty());
}

TEST_CASE("What a writer has accepted is there until it is done, and no longer") {
    Heard heard;
    CQDMLogger logger(QDMLogLevel::Trace);
    logger.AddWriter(std::make_unique<Writer>(heard, CQDMLogWriter::NarrowText));
    const auto log = [&] { CQDMLogger::LogA(&logger, QDMLogLevel::Info, "", "", "x"); };
    log();
    const auto* const first = heard.last;
    log();
    CHECK(heard.last == first);
    heard.isBusy = true;
    log();
    log();
    CHECK(heard.last != first);
    CHECK(logger.WaitIdle(750));
    CHECK(first->narrow.IsEmpty());
}

TEST_CASE("The program's log has the library's lines once, and none below its level") {
    const TestMachine machine;
    const LogLines log;
    REQUIRE(QDMInit(L"Application", L"Company", nullptr, 1, 2, 3, 4, 0));
    CHECK(QDMGetIdentity().version.GetView() == L"1.2.3.4");
    CHECK(QDMGetIdentity().shortVersion.GetView() == L"1.2.4");
    CHECK(std::string("Company") == QDMGetCompanyNameA());

    for (int session = 0; session < 2; ++session) {
        REQUIRE(rc::initLogWrapper(common::ILogger::Level::Info));
        QDMLog(QDMLogLevel::Info, "Tag", "Facility", "session\r\n %d", session);
        QDMLog(QDMLogLevel::Debug, "Tag", "Facility", "too much");
        CHECK(log.find("Tag - Facility - session " + std::to_string(session)).size() == 1);
        QDMSetLogger(nullptr);
    }
    CHECK(log.find("too much").empty());
    rc::initLogWrapper(common::ILogger::Level::Error);
    rc::setLogWrapperLevel(common::ILogger::Level::Trace);
    QDMLog(QDMLogLevel::Trace, "Tag", "Facility", "now wanted");
    CHECK(log.find("now wanted").size() == 1);
    QDMSetLogger(nullptr);
    QDMDeinit();
}
