#pragma once

#include <cstdint>

namespace solvane::processchecker {

// What others ask of the service by common::serviceutils::CustomControl, as its own process hears it.
enum class CustomControlMessage : std::int32_t { SendCtrlAltDel, UninstallYourself, MsiUninstallYourself };

constexpr const char* toString(CustomControlMessage message) {
    switch (message) {
        case CustomControlMessage::SendCtrlAltDel:
            return "SendCtrlAltDel";
        case CustomControlMessage::UninstallYourself:
            return "UninstallYourself";
        case CustomControlMessage::MsiUninstallYourself:
            return "MsiUninstallYourself";
    }
    return "Unknown";
}

} // namespace solvane::processchecker
