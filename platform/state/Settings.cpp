#include "platform/state/Settings.h"

#include <algorithm>
#include <charconv>
#include <filesystem>

#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/state/Sessions.h"
#include "platform/state/Wallpaper.h"
#include "text/Text.h"

namespace platform {
namespace {

bool isYesOrNo(std::string_view value) {
    return value == "yes" || value == "no";
}

constexpr std::string_view waitsForAnswer = "ask";

// The error code that an answer to the consent prompt stands for.
bool readAnswer(std::string_view answer, DWORD& error) {
    if (answer == "accept" || answer == "decline") {
        error = answer == "accept" ? ERROR_SUCCESS : ERROR_CANCELLED;
        return true;
    }
    const auto end = answer.data() + answer.size();
    const auto [rest, failure] = std::from_chars(answer.data(), end, error);
    return failure == std::errc() && rest == end && error != ERROR_SUCCESS;
}

bool isAnswer(std::string_view value) {
    DWORD ignored;
    return value == waitsForAnswer || readAnswer(value, ignored);
}

bool isOnOrOff(std::string_view value) {
    return value == "on" || value == "off";
}

bool isProviderState(std::string_view value) {
    return value == "there" || value == "late" || value == "never";
}

// None, or one of this computer.
bool isDisplay(std::string_view value) {
    return value.empty() || (value.size() > 1 && value.front() == ':' &&
                             value.find_first_not_of("0123456789.", 1) == std::string_view::npos);
}

bool isPath(std::string_view value) {
    return value.empty() || value.front() == '/';
}

bool isFile(std::string_view value) {
    std::error_code ignored;
    return value.empty() || (isPath(value) && std::filesystem::is_regular_file(value, ignored));
}

bool isUser(std::string_view value) {
    const auto account = findAccount(L"", text::toWide(value));
    return account && account->sid != systemAccount().sid;
}

} // namespace

const std::vector<Setting>& settings() {
    static const std::vector<Setting> all = {
        {"consent", "accept",
         "what the user answers when a program asks to run as administrator: accept, decline, or an error "
         "code; with ask, it waits for \"machine consent\"",
         isAnswer},
        {"sign-in-at-start", "yes", "whether the user is signed in after a restart: yes or no", isYesOrNo},
        {"people-shut-down", "yes", "whether people may restart the computer: yes or no", isYesOrNo},
        {"credential-provider", "there",
         "whether programs can sign in at the logon screen: there, late (a second after Ctrl+Alt+Del) or "
         "never",
         isProviderState},
        {"display", "", "the X display that programs see, such as :5, or nothing for no screen", isDisplay},
        {"display-authority", "", "the file with the key to it", isPath},
        {"wallpaper", "", "the picture on the desktop of who is signed in", isFile},
        {"user", "", "the account that signs in at a start", isUser},
        {"network", "on", "whether the computer sees a network: on or off", isOnOrOff},
    };
    return all;
}

std::string setting(std::string_view name) {
    if (name == "wallpaper") {
        const auto console = consoleSession();
        return console ? wallpaper(console->id) : std::string();
    }
    if (auto rows = database::query("SELECT value FROM setting WHERE name = ?", name); rows.next()) {
        return rows.get<std::string>(0);
    }
    const auto known = std::find_if(settings().begin(), settings().end(),
                                    [&](const Setting& setting) { return setting.name == name; });
    return known == settings().end() ? std::string() : known->initial;
}

bool setSetting(std::string_view name, std::string_view value) {
    const auto known = std::find_if(settings().begin(), settings().end(),
                                    [&](const Setting& setting) { return setting.name == name; });
    if (known == settings().end() || !known->accepts(value)) return false;
    if (name == "wallpaper") {
        const auto console = consoleSession();
        return console && setWallpaper(console->id, value);
    }
    database::run(
        "INSERT INTO setting (name, value) VALUES (?, ?) ON CONFLICT DO UPDATE SET value = excluded.value",
        name, value);
    return true;
}

std::optional<DWORD> consentAnswer() {
    const auto answer = setting("consent");
    if (answer == waitsForAnswer) return std::nullopt;
    DWORD error = ERROR_CANCELLED;
    readAnswer(answer, error);
    return error;
}

std::wstring computerName() {
    return text::toWide(setting("computer-name"));
}
std::wstring productUuid() {
    return text::toWide(setting("product-uuid"));
}

} // namespace platform
