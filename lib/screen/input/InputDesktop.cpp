#include "screen/input/InputDesktop.h"

using namespace std::chrono_literals;

bool isDesktopThere() {
    const HDESK desktop = OpenInputDesktop(0, FALSE, 0);
    return desktop && CloseDesktop(desktop);
}

QDMInputDesktop::~QDMInputDesktop() {
    if (_desktop) CloseDesktop(_desktop);
}

bool QDMInputDesktop::attach() {
    // Ask only now and then: there can be a thousand mouse moves in a second.
    const auto now = std::chrono::steady_clock::now();
    if (now < _next) return _desktop;
    _next = now + 5ms;

    const HDESK former = _desktop;
    _desktop = OpenInputDesktop(0, FALSE, GENERIC_ALL);
    if (_desktop) SetThreadDesktop(_desktop);
    if (former) CloseDesktop(former);
    return _desktop;
}
