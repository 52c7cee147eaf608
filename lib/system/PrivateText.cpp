#include "system/PrivateText.h"

#include "text/Random.h"
#include "text/Text.h"
#include "windows.h"

namespace common::util {

PrivateText::PrivateText(const std::string& text)
    : _name(text::toWide(generateUuid())),
      _memory(CreateFileMappingW(INVALID_HANDLE_VALUE, nullptr, PAGE_READWRITE, 0,
                                 static_cast<DWORD>(text.size() + 1), _name.c_str())) {
    auto* const view = static_cast<char*>(MapViewOfFile(_memory.get(), FILE_MAP_ALL_ACCESS, 0, 0, 0));
    if (!view) return;
    // The memory begins with zeros.
    text.copy(view, text.size());
    UnmapViewOfFile(view);
}

void PrivateText::withdraw() const {
    auto* const view = static_cast<char*>(MapViewOfFile(_memory.get(), FILE_MAP_ALL_ACCESS, 0, 0, 0));
    if (!view) return;
    *view = 0;
    UnmapViewOfFile(view);
}

PrivateText::Reader::Reader(const std::wstring& name)
    : _memory(OpenFileMappingW(FILE_MAP_ALL_ACCESS, FALSE, name.c_str())) {}

std::string PrivateText::Reader::text() const {
    const auto* const view =
        static_cast<const char*>(MapViewOfFile(_memory.get(), FILE_MAP_ALL_ACCESS, 0, 0, 0));
    if (!view) return {};
    std::string text = view;
    UnmapViewOfFile(view);
    return text;
}

} // namespace common::util
