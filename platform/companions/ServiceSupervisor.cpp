// A process of the service manager that lives as long as a Windows service runs. See Supervisor.h.
//
//     services.exe supervise SERVICE
//     services.exe run SERVICE SUPERVISOR

#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string_view>

#include "platform/machine/Supervisor.h"

int main(int count, char** arguments) try {
    const std::string_view mode = count > 2 ? arguments[1] : "";
    const auto number = [&](int index) { return std::strtoll(arguments[index], nullptr, 10); };
    if (mode == "supervise" && count == 3) {
        platform::supervise(number(2));
        return 0;
    }
    if (mode == "run" && count == 4) {
        platform::becomeService(number(2), platform::ProcessKey::fromNumber(number(3)));
        return 1;
    }
    std::fputs("The service manager of the simulated machine starts this program by itself.\n", stderr);
    return 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
