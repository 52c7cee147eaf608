#pragma once

#include <string>

#include "common/ScopedHandle.h"

namespace common::util {

// A text for a program that is being started. Everybody at the computer can read its command line, so that
// only names the memory which holds the text, as long as this object lives.
class PrivateText {
public:
    explicit PrivateText(const std::string& text);

    const std::wstring& name() const { return _name; }
    // Empty when there is none of that name.
    static std::string read(const std::wstring& name);

private:
    const std::wstring _name;
    const ScopedHandle _memory;
};

} // namespace common::util
