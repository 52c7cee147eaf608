#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <iostream>

#include "Command.h"
#include "Table.h"
#include "platform/state/Accounts.h"
#include "text/Text.h"

namespace {

using namespace platform;

void list(const Arguments&) {
    std::vector<std::vector<std::string>> rows{{"USER", "KIND", "IDENTIFIER"}};
    for (const auto& account : accounts()) {
        rows.push_back({text::toUtf8(account.domain + L"\\" + account.name),
                        account.administrator ? "administrator" : "standard", text::toUtf8(account.sid)});
    }
    printTable(rows);
}

// What Windows accepts. It becomes the name of a folder too, so that only dots and blanks can't do.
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

// A terminal does not show what is typed.
std::string readSecret() {
    termios before{};
    const bool isTerminal = tcgetattr(STDIN_FILENO, &before) == 0;
    if (isTerminal) {
        std::cout << "New password: " << std::flush;
        auto silent = before;
        // Ctrl+C becomes a character, or it would leave the terminal silent.
        silent.c_lflag &= ~static_cast<tcflag_t>(ECHO | ISIG);
        tcsetattr(STDIN_FILENO, TCSANOW, &silent);
    }
    std::string secret;
    const bool isGiven = std::getline(std::cin, secret) && secret.find('\x03') == secret.npos;
    if (isTerminal) {
        tcsetattr(STDIN_FILENO, TCSANOW, &before);
        std::cout << std::endl;
    }
    if (!isGiven) throw Refusal("no password was given, and none changed");
    return secret;
}

void changePassword(const Arguments& arguments) {
    const auto account = findAccount(L"", text::toWide(arguments[0]));
    if (!account || account->sid == systemAccount().sid) throw Refusal("there is no user " + arguments[0]);
    setPassword(*account, text::toWide(readSecret()));
}

} // namespace

const std::vector<Command> accountCommands = {
    {"users", "", "the accounts of people", list},
    {"user", "NAME KIND", "add a user or change one: administrator or standard", put},
    {"password", "USER", "set a user's password, read from the standard input", changePassword},
};
