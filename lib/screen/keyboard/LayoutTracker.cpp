#include "screen/keyboard/LayoutTracker.h"

#include "common/RegKey.h"

namespace {

constexpr wchar_t unknown[] = L"Unknown";
constexpr auto interval = std::chrono::milliseconds(500);

std::wstring numbered(const wchar_t* format, DWORD number) {
    wchar_t text[16];
    std::swprintf(text, std::size(text), format, number);
    return text;
}

// Reads a value that Windows stores about a layout. Returns nothing when there is none.
std::optional<std::wstring> describe(DWORD layout, const wchar_t* value) {
    const auto name = L"SYSTEM\\CurrentControlSet\\Control\\Keyboard Layouts\\" + numbered(L"%08x", layout);
    common::util::RegKey key;
    if (RegOpenKeyExW(HKEY_LOCAL_MACHINE, name.c_str(), 0, KEY_READ, key.receive()) != ERROR_SUCCESS)
        return {};
    return common::util::readText(key.get(), value);
}

std::wstring nameOf(DWORD layout) {
    return describe(layout, L"Layout Text").value_or(unknown);
}

// Windows stores further layouts of a language under an id of their own.
std::wstring nameOfVariant(DWORD language, DWORD id) {
    constexpr DWORD next = 0x10000;
    for (DWORD layout = language + next;; layout += next) {
        const auto found = describe(layout, L"Layout Id");
        if (!found) return unknown;
        if (*found == numbered(L"%.4X", id)) return nameOf(layout);
    }
}

} // namespace

bool CQDMKbLayoutChangeHandler::Start() {
    Stop();
    _isStopping = false;
    return CQDMThread::Start();
}

void CQDMKbLayoutChangeHandler::Stop() {
    {
        const std::lock_guard lock(_mutex);
        _isStopping = true;
    }
    _change.notify_all();
    Wait(INFINITE);
}

void CQDMKbLayoutChangeHandler::Run() {
    constexpr DWORD firstVariant = 0xF000;
    HKL last = nullptr;
    std::unique_lock lock(_mutex);
    while (!_isStopping) {
        lock.unlock();
        const HKL current = GetKeyboardLayout(0);
        if (current && current != last && _listener) {
            const auto number = static_cast<DWORD>(reinterpret_cast<ULONG_PTR>(current));
            const DWORD language = number & 0xFFFF, variant = number >> 16;
            _listener->OnLayoutChanged(nameOf(language), variant < firstVariant
                                                             ? nameOf(variant)
                                                             : nameOfVariant(language, variant & 0xFFF));
        }
        if (current) last = current;
        lock.lock();
        _change.wait_for(lock, interval, [this] { return _isStopping; });
    }
}
