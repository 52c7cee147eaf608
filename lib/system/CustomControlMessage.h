#pragma once

#include <cstdint>

namespace solvane::processchecker {

// What the client's other processes ask of the Windows service, by control codes that Windows leaves to
// services: 128 and up.
enum class CustomControlMessage : std::int32_t {
    SendCtrlAltDel,
    UninstallYourself,
    MsiUninstallYourself,
    RestartYourself
};

constexpr const char* toString(CustomControlMessage message) {
    switch (message) {
        case CustomControlMessage::SendCtrlAltDel:
            return "SendCtrlAltDel";
        case CustomControlMessage::UninstallYourself:
            return "UninstallYourself";
        case CustomControlMessage::MsiUninstallYourself:
            return "MsiUninstallYourself";
        case CustomControlMessage::RestartYourself:
            return "RestartYourself";
    }
    return "Unknown";
}

} // namespace solvane::processchecker
