/*
 * Lets a program gain administrator rights through rows of the prompt table in the database.
 * elevate adds a row and polls it until an answer appears, while openPrompt and answerPrompt serve
 * the side that shows the prompt. The two sides share only the table, so they can run in different
 * processes. A NULL in the answer column marks an open prompt, and any other value is the error
 * code that ends the wait.
 */
#include "platform/system/Consent.h"

#include <chrono>
#include <cstring>
#include <thread>

#include "platform/state/Database.h"
#include "platform/state/Registry.h"
#include "platform/state/Settings.h"
#include "platform/system/ProcessStatus.h"
#include "winerror.h"

namespace platform {
namespace {

// Only the value 0 switches the prompts off.
bool arePromptsOff() {
    const auto key = registry::findKey(registry::localMachine,
                                       L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Policies\\System");
    const auto value = key ? registry::findValue(*key, L"EnableLUA") : std::nullopt;
    constexpr DWORD off = 0;
    // The size is compared before memcmp reads the bytes. A missing key or value, another type or
    // another size leaves the prompts on.
    return value && value->type == REG_DWORD && value->data.size() == sizeof(off) &&
           std::memcmp(value->data.data(), &off, sizeof(off)) == 0;
}

DWORD waitForAnswer(Identity& identity, const std::string& program) {
    const auto account = findAccount(identity.sid);
    // A user whose account can't be found is treated like one without administrator rights.
    const bool asksForAccount = !account || !account->administrator;
    const auto id =
        database::insert("INSERT INTO prompt (process, program, asks_for_account) VALUES (?, ?, ?)",
                         currentProcess().number(), program, asksForAccount);
    while (true) {
        {
            // The inner block ends the query before the sleep, so no result stays open between two
            // polls.
            auto rows = database::query("SELECT answer, account FROM prompt WHERE id = ?", id);
            // The machine may have been deleted and created again.
            if (!rows.next()) return ERROR_CANCELLED;
            const auto [answer, sid] = rows.values<std::optional<DWORD>, std::optional<std::wstring>>();
            if (answer) {
                // The program goes on as the administrator who signed in, not as the user who
                // started it.
                if (sid) identity.sid = *sid;
                return *answer;
            }
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
}

} // namespace

DWORD elevate(Identity& identity, const std::string& program) {
    if (identity.isAdministrator()) return ERROR_SUCCESS;
    // An empty answer leads to a real prompt. With the prompts off, the sid stays the same, since
    // only waitForAnswer can exchange it.
    const auto answer = arePromptsOff() ? ERROR_SUCCESS : consentAnswer();
    const auto error = answer ? *answer : waitForAnswer(identity, program);
    identity.elevated = error == ERROR_SUCCESS;
    return error;
}

std::optional<Prompt> openPrompt() {
    auto rows = database::query(
        "SELECT id, program, asks_for_account, process FROM prompt WHERE answer IS NULL ORDER BY id");
    while (rows.next()) {
        const auto [id, program, asksForAccount, process] =
            rows.values<std::int64_t, std::string, bool, std::int64_t>();
        // A program that ended while waiting leaves its row without an answer, so such rows are
        // passed over here.
        if (isRunning(ProcessKey::fromNumber(process))) return Prompt{id, program, asksForAccount};
    }
    return std::nullopt;
}

bool answerPrompt(const Prompt& prompt, bool isAccepted, const std::optional<Account>& administrator) {
    // The test for NULL lets the first answer win. A second one changes no row and returns false.
    return database::run("UPDATE prompt SET answer = ?, account = ? WHERE id = ? AND answer IS NULL",
                         isAccepted ? ERROR_SUCCESS : ERROR_CANCELLED,
                         administrator ? std::optional(administrator->sid) : std::nullopt, prompt.id) > 0;
}

} // namespace platform
