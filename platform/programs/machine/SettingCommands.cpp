#include <cstdio>

#include "Command.h"
#include "Table.h"
#include "platform/machine/Settings.h"

namespace {

using namespace platform;

const Setting& find(const std::string& name) {
    for (const auto& setting : settings()) {
        if (setting.name == name) return setting;
    }
    throw Refusal("there is no setting \"" + name + "\"; see: machine get");
}

void get(const Arguments& arguments) {
    if (!arguments.empty()) {
        std::puts(setting(find(arguments[0]).name).c_str());
        return;
    }
    std::vector<std::vector<std::string>> rows{{"SETTING", "VALUE", "MEANING"}};
    for (const auto& each : settings()) rows.push_back({each.name, setting(each.name), each.help});
    printTable(rows);
}

void set(const Arguments& arguments) {
    const auto& setting = find(arguments[0]);
    if (!setSetting(setting.name, arguments[1])) {
        throw Refusal(arguments[0] + " can't be \"" + arguments[1] + "\". It is " + setting.help);
    }
}

} // namespace

const std::vector<Command> settingCommands = {
    {"get", "[SETTING]", "what can be set, and how it stands", get},
    {"set", "SETTING VALUE", "choose how the machine and its user behave", set},
};
