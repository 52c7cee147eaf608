#pragma once

#include "support/Built.h"
#include "support/Installation.h"

// With 1 as a benchmark's argument, the client is the one that the component test plays with. Both should cost
// the same, or it would test another program.
inline void chooseClient(const Installation& client, std::int64_t argument) {
    constexpr auto library = "libVeyradeskRemoteSupport.so";
    if (argument == 1) client.install(built(std::string("component-test/") + library), library);
}
