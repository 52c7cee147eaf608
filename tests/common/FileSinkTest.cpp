#include "common/logging/FileSink.h"

#include <sys/stat.h>
#include <unistd.h>

#include <catch2/catch.hpp>
#include <chrono>
#include <fstream>
#include <functional>
#include <utility>

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "support/Contents.h"
#include "support/Installation.h"
#include "support/TestMachine.h"
#include "text/Random.h"

namespace fs = std::filesystem;

namespace {

common::LogRecord recordOf(const std::string& message) {
    common::LogRecord record;
    record.message = message;
    return record;
}

} // namespace

TEST_CASE("a log file gets whole lines that end with CR LF, also after somebody has taken it away") {
    const TestMachine folder;
    const auto path = folder.folder() / "Ui.log";
    common::FileSink sink(path);
    sink.onAdded();
    const auto first = recordOf("one\ntwo");
    sink.write(first, 23);
    sink.flush();
    auto line = first.toLine(23);
    line.replace(line.find('\n'), 1, "\r\n");
    CHECK(contentsOf(path) == "\r\n\r\n" + line + "\r\n");

    fs::rename(path, folder.folder() / "taken.log");
    const auto second = recordOf("three");
    sink.write(second, 23);
    sink.flush();
    CHECK(contentsOf(path) == second.toLine(23) + "\r\n");
}

TEST_CASE("what can't be written for a while follows") {
    const TestMachine folder;
    const auto path = folder.folder() / "appdata/Ui.log";
    common::FileSink sink(path);
    for (const auto* const text : {"one", "two"}) {
        sink.write(recordOf(text), 23);
        sink.flush();
    }
    fs::create_directory(path.parent_path());
    sink.flush();
    const auto lines = contentsOf(path);
    CHECK(lines.find("one") < lines.find("two"));
    CHECK(lines.find("two") != lines.npos);
}

TEST_CASE("only a log file above 1 MiB makes way, to the first free name") {
    const TestMachine folder;
    const auto path = folder.folder() / "Ui.srv.log";
    std::ofstream(folder.folder() / "Ui.srv_0001.log") << "older";
    std::ofstream(path) << std::string(1'048'576, 'x');
    common::FileSink{path};
    CHECK(fs::file_size(path) == 1'048'576);

    std::ofstream(path, std::ios::app) << 'x';
    common::FileSink{path};
    CHECK_FALSE(fs::exists(path));
    CHECK(fs::file_size(folder.folder() / "Ui.srv_0002.log") == 1'048'577);
    CHECK(contentsOf(folder.folder() / "Ui.srv_0001.log") == "older");
}

TEST_CASE("a log has an end, and the oldest files go") {
    const TestMachine folder;
    const auto path = folder.folder() / "Ui.log";
    std::ofstream(folder.folder() / "Ui_side.log") << "another's";
    common::FileSink sink(path);
    const auto line = recordOf(std::string(100'000, 'x'));
    constexpr auto most = common::FileSink::longestRun * std::uintmax_t{common::FileSink::mostOldFiles + 1};
    for (std::uintmax_t written = 0; written < 2 * most; written += line.message.size()) sink.write(line, 23);
    sink.write(recordOf("last"), 23);
    sink.flush();

    std::uintmax_t kept = 0;
    for (const auto& file : fs::directory_iterator(folder.folder())) kept += file.file_size();
    CHECK(kept > most / 2);
    CHECK(kept < most + most / 10);
    CHECK_THAT(contentsOf(path), Catch::EndsWith("last\r\n"));
    CHECK(fs::exists(folder.folder() / "Ui_side.log"));
}

TEST_CASE("a log goes into nobody else's file, whatever somebody has put in its place") {
    const TestMachine folder;
    const auto path = folder.folder() / "Ui.log", other = folder.folder() / "profile";
    std::ofstream(other) << "untouched";
    common::FileSink sink(path);
    const auto record = recordOf("mine");
    const std::pair<const char*, std::function<void()>> things[] = {
        {"link", [&] { fs::create_symlink(other, path); }},
        {"second name", [&] { fs::create_hard_link(other, path); }},
        {"pipe", [&] { REQUIRE(mkfifo(path.c_str(), 0600) == 0); }},
    };
    for (const auto& [name, put] : things) {
        INFO(name);
        fs::remove(path);
        put();
        sink.write(record, 23);
        sink.flush();
        CHECK(contentsOf(other) == "untouched");
        CHECK(contentsOf(path) == record.toLine(23) + "\r\n");
    }
}

TEST_CASE("the process's log file is named after the program and begins with what was logged before it") {
    const auto program = common::util::generateRandomString(12);
    common::Logger logger("Component");
    logger.info(std::string("early"));
    common::Logger::init("Tests", common::ILogger::Level::Info);
    const auto path = common::addFileSink("/opt/client/" + program + ".exe", L"srv");
    common::Logger::shutdown();

    CHECK(path == common::util::getAppDataFolder() / (program + ".srv.log"));
    CHECK_THAT(contentsOf(path), Catch::StartsWith("\r\n\r\n[ ") && Catch::EndsWith("] - early\r\n"));
    fs::remove(path);
}
