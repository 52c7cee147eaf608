#include "component-test/ComponentTestScopeLogger.h"

#include <utility>

#include "common/logging/Logger.h"

namespace componenttest {
namespace {

constexpr struct {
    const char* name;
    const char* frame;
} kinds[] = {{"REQUIRE", "------------------"},
             {"CHECK", "------------------"},
             {"SECTION", "++++++++++++++++++"},
             {"WHEN", "++++++++++++++++++"},
             {"THEN", "++++++++++++++++++"}};

common::Logger logger("ComponentTestScopeLogger");

} // namespace

ComponentTestScopeLogger::ComponentTestScopeLogger(std::string text, Kind kind)
    : _text(std::move(text)), _kind(kind) {
    write("STARTING");
}

ComponentTestScopeLogger::~ComponentTestScopeLogger() {
    write("ENDING");
}

void ComponentTestScopeLogger::write(const char* what) const {
    static const std::string separator(57, '+');
    const auto& [name, frame] = kinds[static_cast<std::size_t>(_kind)];
    const bool isFramed = _kind == Kind::Section;
    if (isFramed) logger.info("%s", separator.c_str());
    logger.info("%s %s %s: %s", frame, what, name, _text.c_str());
    if (isFramed) logger.info("%s", separator.c_str());
}

} // namespace componenttest
