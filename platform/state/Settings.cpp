#include "platform/state/Settings.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <filesystem>

#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/state/Sessions.h"
#include "platform/state/Wallpaper.h"
#include "text/Number.h"
#include "text/Text.h"

namespace platform {
namespace {

bool isYesOrNo(std::string_view value) {
    return value == "yes" || value == "no";
}

constexpr std::string_view waitsForAnswer = "ask";

// The error code for an answer to the consent prompt.
std::optional<DWORD> readAnswer(std::string_view answer) {
    if (answer == "accept") return ERROR_SUCCESS;
    if (answer == "decline") return ERROR_CANCELLED;
    const auto error = text::toNumber<DWORD>(answer);
    return error != ERROR_SUCCESS ? error : std::nullopt;
}

bool isAnswer(std::string_view value) {
    return value == waitsForAnswer || readAnswer(value);
}

bool isOnOrOff(std::string_view value) {
    return value == "on" || value == "off";
}

bool isProviderState(std::string_view value) {
    return value == "there" || value == "late" || value == "never";
}

// Accepts an empty value, or a display of this computer.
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

bool isPlayedOrNoted(std::string_view value) {
    return value == "played" || value == "noted";
}

bool isNumber(std::string_view value) {
    return text::toNumber<DWORD>(value).has_value();
}

std::optional<SystemVersion> readVersion(const std::string& text) {
    SystemVersion version;
    int length = 0;
    if (std::sscanf(text.c_str(), "%u.%u.%u%n", &version.major, &version.minor, &version.build, &length) != 3)
        return std::nullopt;
    const auto rest = text.substr(static_cast<std::size_t>(length));
    if (rest.empty()) return version;
    if (rest.front() != ' ') return std::nullopt;
    version.isServerR2 = rest == " R2";
    if (!version.isServerR2) version.servicePack = text::toWide(rest.substr(1));
    return version;
}

bool isVersion(std::string_view value) {
    return readVersion(std::string(value)).has_value();
}

bool isProductType(std::string_view value) {
    return value == "1" || value == "2" || value == "3";
}

// Letters, digits, dashes and dots.
bool isDomain(std::string_view value) {
    return std::all_of(value.begin(), value.end(),
                       [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '.'; });
}

} // namespace

const std::vector<Setting>& settings() {
    static const std::vector<Setting> all = {
        {"consent", "accept",
         "what the user answers when a program asks to run as administrator: accept, decline, or an error "
         "code; with ask, it waits for \"machine consent\"",
         isAnswer},
        {"sign-in-at-start", "yes", "whether the user is signed in after a restart: yes or no", isYesOrNo},
        {"restarts", "played",
         "what happens when a program restarts the computer: played, or noted in the journal and nothing "
         "else",
         isPlayedOrNoted},
        {"people-shut-down", "yes", "whether people may restart the computer: yes or no", isYesOrNo},
        {"credential-provider", "there",
         "whether programs can sign in at the logon screen: there, late (a second after Ctrl+Alt+Del) or "
         "never",
         isProviderState},
        {"display", "", "the X display that programs see, such as :5, or nothing for no screen", isDisplay},
        {"display-authority", "", "the file with the key to it", isPath},
        {"wallpaper", "", "the picture on the desktop of who is signed in", isFile},
        {"user", "", "the account that signs in at a start", isUser},
        {"system-version", "10.0.19045",
         "version and build of Windows; after a blank, the service pack, or R2 for a Server 2003 R2",
         isVersion},
        {"system-type", "1", "1 for a workstation, 2 for a domain controller, 3 for another server",
         isProductType},
        {"edition", "48", "the number that the system gives its edition, such as 48 for Pro, 101 for Home",
         isNumber},
        {"suites", "0", "the bits of what else an old system is, such as 512 for XP Home Edition", isNumber},
        {"domain", "", "the domain that the computer belongs to, such as example.org, or nothing", isDomain},
        {"composition", "on", "whether the system draws each window apart: on or off", isOnOrOff},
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
    return readAnswer(answer).value_or(ERROR_CANCELLED);
}

SystemVersion systemVersion() {
    return readVersion(setting("system-version")).value_or(SystemVersion{});
}

DWORD settingNumber(std::string_view name) {
    return text::toNumber<DWORD>(setting(name)).value_or(0);
}

std::wstring computerName() {
    return text::toWide(setting("computer-name"));
}
std::wstring productUuid() {
    return text::toWide(setting("product-uuid"));
}

} // namespace platform
