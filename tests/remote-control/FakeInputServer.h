/*
 * Records input as text for tests. Keyboard and mouse events share one log with stops and
 * releases, so a single string shows the order of them all. A test sets `result` to make events
 * fail, and `isHolding` to pretend that something is pressed until the next release.
 */
#pragma once

#include <initializer_list>
#include <string>

#include "screen/input/IQDMTerminalInputServer.h"

namespace rc {

// Writes down the events in place of playing them.
struct FakeInputServer final : IQDMTerminalInputServer {
    bool Start() override { return true; }
    void Stop() override { log += "stop "; }
    DWORD WaitForStop() override { return QDMSuccess; }
    void EnableLocalInput(bool) override {}
    void SetLocalInputPriority(bool) override {}
    DWORD OnKeyboardEvent(const CQDMKeyboardEventArgs& event) override {
        return note('k', {event.action, event.key, event.character, event.modifier});
    }
    DWORD OnMouseEvent(const CQDMMouseEventArgs& event) override {
        return note('m', {event.action, event.button, event.x, event.y});
    }
    DWORD GenerateCtrlAltDel(DWORD) override { return QDMFailure; }
    void SwapAltCmdKeys(bool) override {}
    void SetRawScancodeMode(bool) override {}
    bool ReleasePressedButtons() override {
        isHolding = false;
        log += "release ";
        return true;
    }
    bool IsHolding() override { return isHolding; }

    // A failing event leaves no trace in the log. Otherwise the last comma becomes a space: 'k'
    // with 1, 65, 97, 0 adds "k1,65,97,0 ".
    DWORD note(char kind, std::initializer_list<int> values) {
        if (result != QDMSuccess) return result;
        log += kind;
        for (const int value : values) log += std::to_string(value) + ',';
        log.back() = ' ';
        return QDMSuccess;
    }

    bool isHolding = false;
    DWORD result = QDMSuccess;
    std::string log;
};

} // namespace rc
