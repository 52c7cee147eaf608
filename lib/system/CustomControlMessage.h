#pragma once

#include <cstdint>

namespace solvane::processchecker {

// A control code that the process checker has got as a service: common::serviceutils::CustomControl.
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
