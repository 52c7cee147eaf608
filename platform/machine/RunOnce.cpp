/*
 * Runs the commands that are registered to run once, those of the machine before those of the
 * user. All entries are removed and collected before the first program starts, so an entry that
 * such a program adds waits for the next time. A failed start is noted in the journal, and the
 * next command still runs.
 */
#include "platform/machine/RunOnce.h"

#include <algorithm>

#include "platform/state/Registry.h"
#include "platform/system/CommandLine.h"
#include "platform/system/Journal.h"
#include "platform/system/Launch.h"
#include "text/Text.h"

namespace platform {
namespace {

constexpr auto runOnceKey = L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce";

// Cuts the closing zero that registry texts usually carry. A text without a zero stays whole.
std::string withoutZeros(const database::Blob& text) {
    return {text.begin(), std::find(text.begin(), text.end(), 0)};
}

void run(const std::wstring& commandLine, const Session& session) {
    Launch what{splitCommandLine(commandLine), {session.user->sid, session.id, false}};
    what.environment = environmentOf(what.identity);
    what.isDetached = true;
    std::shared_ptr<HostProcess> process;
    const auto error = launch(what, process);
    if (error != ERROR_SUCCESS) {
        journal("could not run " + text::toUtf8(commandLine) + ", error " + std::to_string(error));
    }
}

} // namespace

void runOnce(const Session& session) {
    std::vector<std::wstring> commands;
    // The session must have a user here, which restartMachine checks before its call.
    for (const auto root : {registry::localMachine, registry::userKey(session.user->sid)}) {
        const auto key = registry::findKey(root, runOnceKey);
        if (!key) continue;
        for (const auto& value : registry::values(*key)) {
            // Of two processes at the same time, only the one that deletes the entry runs it.
            if (registry::deleteValue(*key, value.name) && registry::isText(value.type))
                commands.push_back(text::toWide(withoutZeros(value.data)));
        }
    }
    for (const auto& command : commands) {
        if (!command.empty()) run(command, session);
    }
}

} // namespace platform
