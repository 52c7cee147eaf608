#include <cstring>
#include <optional>
#include <stdexcept>

#include "platform/desktop/SharedClipboard.h"
#include "platform/system/Errors.h"
#include "text/Text.h"
#include "winbase.h"
#include "winuser.h"

namespace {

// Begins with its first user. Null without a screen.
platform::SharedClipboard* sharedClipboard() {
    static const auto clipboard = []() -> std::unique_ptr<platform::SharedClipboard> {
        try {
            return std::make_unique<platform::SharedClipboard>();
        } catch (const std::runtime_error&) {
            return nullptr;
        }
    }();
    return clipboard.get();
}

// One thread at a time has the clipboard open.
std::mutex isOpen;
thread_local bool isMine = false;
// What is written counts when the clipboard is closed. While it is open.
std::optional<std::string> written;
void* lent = nullptr;

} // namespace

DWORD GetClipboardSequenceNumber() {
    const auto* const clipboard = sharedClipboard();
    return clipboard ? clipboard->sequenceNumber() : 0;
}

BOOL OpenClipboard(HWND) {
    if (!sharedClipboard() || isMine || !isOpen.try_lock()) return platform::succeeded(ERROR_ACCESS_DENIED);
    isMine = true;
    return TRUE;
}

BOOL CloseClipboard() {
    if (!isMine) return platform::succeeded(ERROR_CLIPBOARD_NOT_OPEN);
    if (written) sharedClipboard()->setText(std::move(*written));
    written.reset();
    lent = GlobalFree(lent);
    isMine = false;
    isOpen.unlock();
    return TRUE;
}

BOOL EmptyClipboard() {
    if (!isMine) return platform::succeeded(ERROR_CLIPBOARD_NOT_OPEN);
    written.emplace();
    return TRUE;
}

BOOL IsClipboardFormatAvailable(UINT format) {
    const auto* const clipboard = sharedClipboard();
    return format == CF_UNICODETEXT && clipboard && clipboard->content().text;
}

HANDLE GetClipboardData(UINT format) {
    if (!isMine || format != CF_UNICODETEXT) return nullptr;
    const auto content = sharedClipboard()->content();
    if (!content.text) return nullptr;
    const auto utf16 = text::toUtf16(text::toWide(*content.text));
    const auto size = (utf16.size() + 1) * sizeof(char16_t);
    GlobalFree(lent);
    lent = GlobalAlloc(GMEM_MOVEABLE, size);
    if (lent) std::memcpy(lent, utf16.c_str(), size);
    return lent;
}

HANDLE SetClipboardData(UINT format, HANDLE memory) {
    if (!isMine || format != CF_UNICODETEXT) return nullptr;
    written = text::toUtf8(text::fromUtf16(static_cast<const char16_t*>(memory)));
    GlobalFree(memory);
    return memory;
}
