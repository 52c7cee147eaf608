#include "system/PrivateText.h"

#include "common/AccessList.h"
#include "system/ProcessMutex.h"
#include "text/Random.h"
#include "text/Text.h"
#include "windows.h"

namespace common::util {
namespace {

// The memory begins with a key of which its name is made. Once it has gone, anybody can give other memory
// that name, but not the key.
constexpr std::size_t keySize = 36;

std::wstring nameFor(const std::string& key) {
    return text::toWide(ProcessMutex::nameOfSession(key));
}

} // namespace

PrivateText::PrivateText(const std::string& text) : PrivateText(generateUuid(), text) {}

PrivateText::PrivateText(const std::string& key, const std::string& text) : _name(nameFor(key)) {
    // Who gives an administrator's password has the program run in another account.
    SECURITY_DESCRIPTOR descriptor{};
    reserve(descriptor.Dacl, FILE_MAP_ALL_ACCESS);
    SECURITY_ATTRIBUTES attributes{sizeof(attributes), &descriptor, FALSE};
    _memory.reset(CreateFileMappingW(INVALID_HANDLE_VALUE, &attributes, PAGE_READWRITE, 0,
                                     static_cast<DWORD>(keySize + text.size() + 1), _name.c_str()));
    auto* const view = static_cast<char*>(MapViewOfFile(_memory.get(), FILE_MAP_ALL_ACCESS, 0, 0, 0));
    if (!view) return;
    // Zeros follow.
    (key + text).copy(view, keySize + text.size());
    UnmapViewOfFile(view);
}

void PrivateText::withdraw(const std::wstring& name) {
    const ScopedHandle memory(OpenFileMappingW(FILE_MAP_ALL_ACCESS, FALSE, name.c_str()));
    auto* const view = static_cast<char*>(MapViewOfFile(memory.get(), FILE_MAP_ALL_ACCESS, 0, 0, 0));
    if (!view) return;
    if (nameFor({view, keySize}) == name) view[keySize] = 0;
    UnmapViewOfFile(view);
}

PrivateText::Reader::Reader(const std::wstring& name)
    : _name(name), _memory(OpenFileMappingW(FILE_MAP_ALL_ACCESS, FALSE, name.c_str())) {}

std::string PrivateText::Reader::text() const {
    const auto* const view =
        static_cast<const char*>(MapViewOfFile(_memory.get(), FILE_MAP_ALL_ACCESS, 0, 0, 0));
    if (!view) return {};
    std::string text = nameFor({view, keySize}) == _name ? view + keySize : "";
    UnmapViewOfFile(view);
    return text;
}

} // namespace common::util
