// The command `machine`: shows a simulated machine, and plays its user and its administrator.

#include <algorithm>
#include <clocale>
#include <cstdio>
#include <cstdlib>

#include "ChooseMachine.h"
#include "Command.h"
#include "platform/state/MachineFolder.h"

namespace {

std::vector<Command> allCommands() {
    std::vector<Command> all;
    for (const auto* group :
         {&sessionCommands, &processCommands, &accountCommands, &settingCommands, &lookCommands}) {
        all.insert(all.end(), group->begin(), group->end());
    }
    return all;
}

void printHelp(std::FILE* out) {
    std::fprintf(out, "Plays the user and the administrator of the simulated machine in\n%s\n\n",
                 platform::machineFolderOf(std::getenv).c_str());
    for (const auto& command : allCommands()) {
        const auto form = std::string(command.name) + (*command.arguments ? " " : "") + command.arguments;
        std::fprintf(out, "  machine %-30s %s\n", form.c_str(), command.help);
    }
    std::fputs("\nMACHINE_DIR names another machine.\n", out);
}

// "NAME [VALUE]" accepts one or two arguments.
bool takes(const Command& command, std::size_t count) {
    const std::string form = command.arguments;
    const auto optional = static_cast<std::size_t>(std::count(form.begin(), form.end(), '['));
    const auto all =
        form.empty() ? 0 : static_cast<std::size_t>(std::count(form.begin(), form.end(), ' ')) + 1;
    return count + optional >= all && count <= all;
}

} // namespace

int main(int count, char** values) {
    std::setlocale(LC_ALL, "");
    const Arguments arguments(values + std::min(count, 2), values + count);
    const std::string name = count > 1 ? values[1] : "help";
    const bool isHelp = name == "help" || name == "--help" || name == "-h";
    chooseMachine(!isHelp);
    if (isHelp) {
        printHelp(stdout);
        return 0;
    }
    const auto commands = allCommands();
    const auto command = std::find_if(commands.begin(), commands.end(),
                                      [&](const Command& each) { return each.name == name; });
    if (command == commands.end()) {
        std::fprintf(stderr, "machine: there is no command \"%s\"; see: machine help\n", name.c_str());
        return 2;
    }
    if (!takes(*command, arguments.size())) {
        std::fprintf(stderr, "usage: machine %s %s\n", command->name, command->arguments);
        return 2;
    }
    try {
        command->run(arguments);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "machine: %s\n", error.what());
        return 1;
    }
}
