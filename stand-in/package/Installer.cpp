// What the service gives for unattended access: an installer that only tells the machine's journal that it
// ran, and with what.

#include <string>

#include "platform/system/Journal.h"

int main(int count, char** arguments) {
    std::string entry = "The installer of unattended access runs.";
    for (int i = 1; i < count; ++i) entry += std::string(" [") + arguments[i] + ']';
    platform::journal(entry);
}
