#pragma once

#include <cstdint>
#include <string>

namespace componenttest {

// Writes the beginning and the end of a test step to the log.
class ComponentTestScopeLogger final {
public:
    enum class Kind : std::int32_t { Require, Check, Section, When, Then };

    ComponentTestScopeLogger(std::string text, Kind kind);
    ~ComponentTestScopeLogger();
    ComponentTestScopeLogger(const ComponentTestScopeLogger&) = delete;
    ComponentTestScopeLogger& operator=(const ComponentTestScopeLogger&) = delete;

private:
    void write(const char* what) const;

    const std::string _text;
    const Kind _kind;
};

} // namespace componenttest
