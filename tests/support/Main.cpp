// Runs the tests of a program.

#define CATCH_CONFIG_RUNNER
#include <catch2/catch.hpp>

#include "support/HangWatch.h"
#include "support/Keeper.h"

namespace {

struct Progress final : Catch::TestEventListenerBase {
    using TestEventListenerBase::TestEventListenerBase;
    void sectionStarting(const Catch::SectionInfo& section) override {
        noteProgress();
        TestEventListenerBase::sectionStarting(section);
    }
    bool assertionEnded(const Catch::AssertionStats&) override {
        noteProgress();
        return true;
    }
};
CATCH_REGISTER_LISTENER(Progress)

} // namespace

int main(int count, char* arguments[]) {
    // A debugger needs a single process.
    if (!Catch::isDebuggerActive()) splitOff();
    return Catch::Session().run(count, arguments);
}
