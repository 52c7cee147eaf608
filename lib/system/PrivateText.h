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
    // Whoever has it open finds it empty from then on, also when its writer is gone.
    static void withdraw(const std::wstring& name);

    // Has it open, also when whoever has written it is gone.
    class Reader {
    public:
        explicit Reader(const std::wstring& name);
        // Empty when there is none of that name, it is somebody else's, or has been withdrawn.
        std::string text() const;

    private:
        const std::wstring _name;
        const ScopedHandle _memory;
    };
    static std::string read(const std::wstring& name) { return Reader(name).text(); }

private:
    PrivateText(const std::string& key, const std::string& text);

    const std::wstring _name;
    ScopedHandle _memory;
};

} // namespace common::util
