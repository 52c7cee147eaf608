#pragma once

#include <chrono>
#include <functional>
#include <string>

#include "system/ApplicationType.h"

// What the test cases need besides the client: they wait, start programs, and play a restart.
namespace ComponentTestHelper {

constexpr std::chrono::seconds defaultTimeout{20};

// Whether the condition came true in time.
bool checkWithTimeout(const std::function<bool()>& condition, std::chrono::seconds timeout = defaultTimeout);

void pause(int seconds);

// The id of the new process, 0 when there is none.
std::uint32_t startProcess(const std::wstring& file, const std::wstring& parameters,
                           const std::wstring& folder, bool isElevated);

// As the client's installer would, with what only the client itself may set.
bool startMainProcess(helper::ApplicationType type);

// Puts the component's processes through what a restart of the computer means for them; as a service, only
// its process checker. False when one of them is missing, or has not ended.
bool simulateReboot(helper::ApplicationType type, bool isService);

void killUnattendedUpdater();
// Gives a client of its own to the updater, if there is one.
void prepareUpdateDirectory();
void compareSentAndReceivedLogs();

} // namespace ComponentTestHelper
