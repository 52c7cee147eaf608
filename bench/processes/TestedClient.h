#pragma once

#include "support/Built.h"
#include "support/Installation.h"

// With the argument 1, a benchmark uses the client of the component test. Both clients should cost the same.
// Otherwise the component test would not test the real client.
inline void chooseClient(const Installation& client, std::int64_t argument) {
    constexpr auto library = "libVeyradeskRemoteSupport.so";
    if (argument == 1) client.install(built(std::string("component-test/") + library), library);
}
