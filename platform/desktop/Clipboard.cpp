#include <cstring>
#include <optional>
#include <stdexcept>

#include "platform/desktop/SharedClipboard.h"
#include "platform/system/Errors.h"
#include "text/Text.h"
#include "winbase.h"
#include "winuser.h"

namespace {

// Created at its first use. Null without a screen. Never destroyed: a thread may still wait in it when the
// process ends.
platform::SharedClipboard* sharedClipboard() {
    static auto* const clipboard = []() -> platform::SharedClipboard* {
        try {
            return std::make_unique<platform::SharedClipboard>().release();
        } catch (const std::runtime_error&) {
            return nullptr;
        }
    }();
    return clipboard;
}

// Held by the thread that has opened the clipboard.
std::mutex isOpen;
// The state of the clipboard when this thread opened it. Later changes are not visible before it is closed.
thread_local std::optional<DWORD> mine;
// Written text takes effect when the clipboard is closed.
std::optional<std::string> written;
void* lent = nullptr;

} // namespace

DWORD GetClipboardSequenceNumber() {
    const auto* const clipboard = sharedClipboard();
    return !clipboard ? 0 : mine.value_or(clipboard->sequenceNumber());
}

BOOL OpenClipboard(HWND) {
    if (!sharedClipboard() || mine || !isOpen.try_lock()) return platform::succeeded(ERROR_ACCESS_DENIED);
    mine = sharedClipboard()->sequenceNumber();
    return TRUE;
}

BOOL CloseClipboard() {
    if (!mine) return platform::succeeded(ERROR_CLIPBOARD_NOT_OPEN);
    if (written) sharedClipboard()->setText(std::move(*written));
    written.reset();
    lent = GlobalFree(lent);
    mine.reset();
    isOpen.unlock();
    return TRUE;
}

BOOL EmptyClipboard() {
    if (!mine) return platform::succeeded(ERROR_CLIPBOARD_NOT_OPEN);
    written.emplace();
    return TRUE;
}

BOOL IsClipboardFormatAvailable(UINT format) {
    const auto* const clipboard = sharedClipboard();
    if (format != CF_UNICODETEXT || !clipboard) return FALSE;
    const auto content = clipboard->content();
    return content.isAwaited || content.text;
}

HANDLE GetClipboardData(UINT format) {
    if (!mine || format != CF_UNICODETEXT) return nullptr;
    const auto text = sharedClipboard()->waitForText(*mine);
    if (!text) return nullptr;
    const auto utf16 = text::toUtf16(text::toWide(*text));
    const auto size = (utf16.size() + 1) * sizeof(char16_t);
    GlobalFree(lent);
    lent = GlobalAlloc(GMEM_MOVEABLE, size);
    if (lent) std::memcpy(lent, utf16.c_str(), size);
    return lent;
}

HANDLE SetClipboardData(UINT format, HANDLE memory) {
    if (!mine || format != CF_UNICODETEXT) return nullptr;
    written = text::toUtf8(text::fromUtf16(static_cast<const char16_t*>(memory)));
    GlobalFree(memory);
    return memory;
}
