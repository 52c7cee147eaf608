#include <fstream>

#include <catch2/catch.hpp>

#include "common/logging/Logger.h"
#include "platform/state/Settings.h"
#include "platform/system/Journal.h"
#include "support/ActAs.h"
#include "support/Built.h"
#include "support/TestMachine.h"
#include "system/Commands.h"
#include "system/Computer.h"
#include "system/ProcessState.h"
#include "system/WmiHelper.h"
#include "text/Text.h"

using namespace common;

TEST_CASE("A command is a success when its program returns 0") {
    const TestMachine machine;
    CHECK(util::executeCommand(L"/bin/true"));
    CHECK_FALSE(util::executeCommand(L"/bin/false"));
    CHECK_FALSE(util::executeCommand(L"/nowhere/missing.exe"));
    // The host would find it.
    CHECK_FALSE(util::executeCommand(L"true"));
    CHECK(util::executeCommandInActiveSession(L"/bin/true"));
    CHECK_FALSE(util::executeCommand(L"/bin/sleep 60", std::chrono::milliseconds(100)));
    CHECK(util::isProcessRunning(0xFFFFFFFF) == util::ProcessState::NotFound);
    CHECK(util::isProcessRunning(GetCurrentProcessId()) == util::ProcessState::Running);
}

TEST_CASE("The tools program presses Ctrl+Alt+Del") {
    const TestMachine machine;
    CHECK(util::makeToolsCommand(L"-CtrlAltDel", machine.folder()).empty());
    const auto command = util::makeToolsCommand(L"-CtrlAltDel", built("bin"));
    REQUIRE(util::executeCommandInActiveSession(command));
    REQUIRE(platform::journalEntries().size() == 1);
    CHECK(platform::journalEntries().front().text == "Ctrl+Alt+Del");
}

TEST_CASE("Declining the consent prompt keeps a program from being elevated") {
    const TestMachine machine;
    const auto program = machine.folder() / "tool.exe";
    std::filesystem::copy_file("/bin/true", program);
    const auto file = L'"' + text::toWide(program.string()) + L'"';
    const auto run = [&](const char* answer) {
        REQUIRE(platform::setSetting("consent", answer));
        SHELLEXECUTEINFOW info{};
        info.cbSize = sizeof(info);
        info.lpVerb = L"runas";
        info.lpFile = file.c_str();
        return ShellExecuteExW(&info) ? ERROR_SUCCESS : GetLastError();
    };
    CHECK(run("accept") == ERROR_SUCCESS);
    CHECK(run("decline") == ERROR_CANCELLED);
    CHECK(run("5") == ERROR_ACCESS_DENIED);
}

TEST_CASE("The address of a program is opened, and not taken for a program") {
    const TestMachine machine;
    const auto result =
        ShellExecuteW(nullptr, L"open", L"https://example.org/setup.exe", nullptr, nullptr, SW_SHOWNORMAL);
    CHECK(reinterpret_cast<std::uintptr_t>(result) > 32);
}

TEST_CASE("The computer's identifier comes from its maker") {
    const TestMachine machine;
    CHECK_FALSE(util::getSystemUUID().empty());
    CHECK(util::getSystemUUID() == platform::productUuid());

    WmiHelper helper(std::make_unique<Logger>("WmiHelper"));
    REQUIRE(helper.initialize());
    CHECK(helper.query(L"Win32_ComputerSystemProduct", {L"Missing", L"UUID"}) ==
          std::vector{platform::productUuid()});
    CHECK(helper.query(L"Win32_Unknown", {L"UUID"}).empty());
    // It does not recover from a failed query.
    CHECK(helper.query(L"Win32_ComputerSystemProduct", {L"UUID"}).empty());
}
