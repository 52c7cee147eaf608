#pragma once

// The sections and assertions of the test framework, which also appear in the log. The log shows the source
// text of an assertion, so these lines must not be formatted.

#include <catch2/catch.hpp>

#include "component-test/ComponentTestScopeLogger.h"

#define STEP(text, kind)                                  \
    const ::componenttest::ComponentTestScopeLogger step( \
        text, ::componenttest::ComponentTestScopeLogger::Kind::kind)

#undef SECTION
#undef WHEN
#undef THEN
#undef CHECK
#undef REQUIRE

#define SECTION(name)            \
    INTERNAL_CATCH_SECTION(name) \
    if (STEP(name, Section); true)
#define WHEN(name)                             \
    INTERNAL_CATCH_SECTION("     When: " name) \
    if (STEP(name, When); true)
#define THEN(name)                             \
    INTERNAL_CATCH_SECTION("     Then: " name) \
    if (STEP(name, Then); true)

#define CHECK(...)                                                                              \
    do {                                                                                        \
        STEP(#__VA_ARGS__, Check);                                                              \
        INTERNAL_CATCH_TEST("CHECK", Catch::ResultDisposition::ContinueOnFailure, __VA_ARGS__); \
    } while (false)
#define REQUIRE(...)                                                                   \
    do {                                                                               \
        STEP(#__VA_ARGS__, Require);                                                   \
        INTERNAL_CATCH_TEST("REQUIRE", Catch::ResultDisposition::Normal, __VA_ARGS__); \
    } while (false)
