#pragma once

#include <chrono>
#include <functional>
#include <string>

#include "system/ApplicationType.h"

// Functions for the test cases: they wait, start programs, and simulate a restart.
namespace ComponentTestHelper {

constexpr std::chrono::seconds defaultTimeout{20};

// Waits until the condition is true. Returns false at the time limit.
bool checkWithTimeout(const std::function<bool()>& condition, std::chrono::seconds timeout = defaultTimeout);

void pause(int seconds);

// Returns the id of the new process, or 0 on failure.
std::uint32_t startProcess(const std::wstring& file, const std::wstring& parameters,
                           const std::wstring& folder, bool isElevated);

// Takes the component's processes through a simulated restart of the computer. For a Windows service, this is
// only the process checker. Throws when a process is missing or does not end.
void simulateReboot(helper::ApplicationType type, bool isService);

void killUnattendedUpdater();
// Gives the updater a client of its own, if there is an updater.
void prepareUpdateDirectory();
void compareSentAndReceivedLogs();

} // namespace ComponentTestHelper
