#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <iostream>

#include "Command.h"
#include "Table.h"
#include "platform/security/PasswordVault.h"
#include "platform/state/Accounts.h"
#include "platform/system/Consent.h"
#include "text/Text.h"

namespace {

using namespace platform;

void list(const Arguments&) {
    std::vector<std::vector<std::string>> rows{{"USER", "KIND", "IDENTIFIER"}};
    for (const auto& account : accounts()) {
        std::string kind = account.administrator ? "administrator" : "standard";
        if (account.networkOnly) kind += ", from the network only";
        rows.push_back(
            {text::toUtf8(account.domain + L"\\" + account.name), kind, text::toUtf8(account.sid)});
    }
    printTable(rows);
}

// The rules of Windows. The name is also used for a folder, so it can't consist of dots and blanks only.
bool isUserName(const std::wstring& name) {
    return name.size() <= 20 && name.find_first_of(L"\"/\\[]:;|=,+*?<>@") == name.npos &&
           name.find_first_not_of(L". ") != name.npos &&
           std::none_of(name.begin(), name.end(), [](wchar_t c) { return c < L' ' || c == 0x7F; });
}

void put(const Arguments& arguments) {
    const auto name = text::toWide(arguments[0]);
    const auto& kind = arguments[1];
    if (!isUserName(name) || text::toUtf8(name) != arguments[0]) {
        throw Refusal("\"" + arguments[0] + "\" can't be the name of a user");
    }
    if (kind != "administrator" && kind != "standard")
        throw Refusal("a user is \"administrator\" or \"standard\"");
    const auto known = findAccount(L"", name);
    if (known && known->sid == systemAccount().sid) throw Refusal("the system's own account stays as it is");
    putAccount(name, kind == "administrator");
}

// The terminal does not show the typed characters.
std::string readSecret(const char* question) {
    termios before{};
    const bool isTerminal = tcgetattr(STDIN_FILENO, &before) == 0;
    if (isTerminal) {
        std::cout << question << std::flush;
        auto silent = before;
        // Ctrl+C becomes a normal character here. Otherwise it would leave the terminal without echo.
        silent.c_lflag &= ~static_cast<tcflag_t>(ECHO | ISIG);
        tcsetattr(STDIN_FILENO, TCSANOW, &silent);
    }
    std::string secret;
    const bool isGiven = std::getline(std::cin, secret) && secret.find('\x03') == secret.npos;
    if (isTerminal) {
        tcsetattr(STDIN_FILENO, TCSANOW, &before);
        std::cout << std::endl;
    }
    if (!isGiven) throw Refusal("no password was given, and nothing is done");
    return secret;
}

Account accountOf(const std::string& name) {
    const auto account = findAccount(L"", text::toWide(name));
    if (!account || account->sid == systemAccount().sid) throw Refusal("there is no user " + name);
    return *account;
}

void changePassword(const Arguments& arguments) {
    const auto account = accountOf(arguments[0]);
    setPassword(account, text::toWide(readSecret("New password: ")));
}

void fillVault(const Arguments& arguments) {
    const auto account = accountOf(arguments[0]);
    const auto key = text::toWide(readSecret("Key: "));
    const auto password = text::toWide(readSecret("Password: "));
    if (!storeInVault(key, {account.domain, account.name, password}))
        throw Refusal("the vault did not take it");
}

void restrict(const Arguments& arguments) {
    if (arguments[1] != "here" && arguments[1] != "network")
        throw Refusal("a user signs in \"here\" or, with \"network\", only from another computer");
    setNetworkOnly(accountOf(arguments[0]), arguments[1] == "network");
}

void answerConsent(const Arguments& arguments) {
    const auto prompt = openPrompt();
    if (!prompt) throw Refusal("nothing asks to run as administrator");
    if (arguments.empty()) {
        std::printf("May %s run as administrator?%s\n", prompt->program.c_str(),
                    prompt->asksForAccount ? " It takes an administrator's name and password." : "");
        return;
    }
    const bool isAccepted = arguments[0] == "accept";
    if (!isAccepted && arguments[0] != "decline") throw Refusal("the answer is \"accept\" or \"decline\"");

    std::optional<Account> administrator;
    if (isAccepted && prompt->asksForAccount) {
        if (arguments.size() < 2) throw Refusal("it takes an administrator: machine consent accept USER");
        administrator = accountOf(arguments[1]);
        if (!isPassword(*administrator, text::toWide(readSecret("Password: "))))
            throw Refusal("the password is wrong, and the prompt stays");
        if (!administrator->administrator) throw Refusal(arguments[1] + " is no administrator");
    }
    if (!answerPrompt(*prompt, isAccepted, administrator)) throw Refusal("the prompt has just gone");
}

} // namespace

const std::vector<Command> accountCommands = {
    {"users", "", "the accounts of people", list},
    {"user", "NAME KIND", "add a user or change one: administrator or standard", put},
    {"password", "USER", "set a user's password, read from the standard input", changePassword},
    {"signs-in", "USER here|network", "let a user sign in here, or only from another computer", restrict},
    {"vault", "USER", "keep a user's password for who has a key, both read from the standard input", fillVault},
    {"consent", "[accept|decline] [USER]", "answer whether a program may run as administrator",
     answerConsent},
};
