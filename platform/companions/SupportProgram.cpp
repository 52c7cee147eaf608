// Makes pictures of the screen without hidden windows, for the screen server:
//
//     QDMSupportM32.exe TEXT TEXT TEXT THREAD ID
//
// THREAD gets the answers. ID names the shared memory with the requests. The program ends together with the
// process that has started it.

#include <poll.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <thread>

#include "platform/desktop/Composition.h"
#include "processthreadsapi.h"
#include "text/Text.h"
#include "winbase.h"

namespace {

constexpr DWORD failed = 0x83FF0000, failedForEver = 0x83FF000A;

// The layout is that of the screen server.
struct ControlBlock {
    std::int32_t area[4];
    std::uint32_t excludedCount;
    std::uint8_t excluded[25][8];
    char16_t imageName[268];
};
static_assert(sizeof(ControlBlock) == 756);

// Releases shared memory of the screen server.
struct Unmapper {
    void operator()(void* address) const { UnmapViewOfFile(address); }
};
using SharedMemory = std::unique_ptr<void, Unmapper>;

// Throws std::runtime_error when the memory is missing or too small.
SharedMemory openMemory(const std::string& name, std::size_t size) {
    const HANDLE mapping = OpenFileMappingW(FILE_MAP_WRITE, FALSE, text::toWide("Local\\" + name).c_str());
    SharedMemory memory(mapping ? MapViewOfFile(mapping, FILE_MAP_ALL_ACCESS, 0, 0, size) : nullptr);
    if (mapping) CloseHandle(mapping);
    if (!memory) throw std::runtime_error("there is no " + name);
    return memory;
}

class Painter {
public:
    explicit Painter(const std::string& id)
        : _memory(openMemory(id, sizeof(ControlBlock))),
          _block(*static_cast<const ControlBlock*>(_memory.get())) {
        const auto* const area = _block.area;
        _surface.emplace(platform::Composition::open(), area[2] - area[0], area[3] - area[1]);
        if (_block.excludedCount > 0) readFilter();
    }

    bool canPaint() const { return _surface->composition->screen().bitsPerPixel() == 32; }

    // Remembers the windows that are visible now. Only these appear in later pictures. The client has not
    // checked a window that opens later, or one that opens again.
    bool readFilter() {
        const auto count = _block.excludedCount;
        if (count > std::size(_block.excluded)) return false;
        _excluded.clear();
        for (std::uint32_t i = 0; i < count; ++i) {
            xcb_window_t window;
            std::memcpy(&window, _block.excluded[i], sizeof window);
            _excluded.insert(window);
        }
        _known.clear();
        auto& composition = *_surface->composition;
        const auto lock = composition.take();
        // A window that is not visible yet could open before the client has checked it.
        for (const auto& window : composition.tree().look()) {
            if (window.isShown) _known[window.window] = window.opening;
        }
        _isFiltered = true;
        return true;
    }
    bool paint(int x, int y, int width, int height) {
        if (x < 0 || y < 0 || width <= 0 || height <= 0 || x + width > _surface->width ||
            y + height > _surface->height) {
            return false;
        }
        auto& composition = *_surface->composition;
        const auto lock = composition.take();
        drawWindows(composition, {x, y, x + width, y + height});
        const auto* pixels = _surface->fetch(x, y, width, height);
        if (!pixels) return false;

        const auto stride = static_cast<std::size_t>(_surface->width) * 4;
        if (const auto name = imageName(); name != _imageName) {
            _image = openMemory("shm" + name, stride * static_cast<std::size_t>(_surface->height));
            _imageName = name;
        }
        const auto size = static_cast<std::size_t>(width) * 4;
        auto* target = static_cast<std::uint8_t*>(_image.get()) + static_cast<std::size_t>(y) * stride +
                       static_cast<std::size_t>(x) * 4;
        const bool isHidden = platform::isLogonScreenShown();
        for (int i = 0; i < height; ++i, target += stride, pixels += size) {
            if (isHidden) {
                std::memset(target, platform::plainSurface, size);
            } else {
                std::memcpy(target, pixels, size);
            }
        }
        return true;
    }

private:
    void drawWindows(platform::Composition& composition, const RECT& part) {
        const int left = _block.area[0], top = _block.area[1];
        composition.freeze();
        const auto draw = [&](xcb_window_t window, const RECT& place) {
            const int x = std::max(part.left, place.left - left), y = std::max(part.top, place.top - top),
                      right = std::min(part.right, place.right - left),
                      bottom = std::min(part.bottom, place.bottom - top);
            if (x >= right || y >= bottom) return;
            composition.draw(_surface->picture, x, y, right - x, bottom - y, window, x + left - place.left,
                             y + top - place.top);
        };
        const auto& root = composition.screen().screen();
        draw(root.root, {0, 0, root.width_in_pixels, root.height_in_pixels});
        for (const auto& window : composition.tree().windows()) {
            if (window.isShown && isWanted(window)) draw(window.window, window.area);
        }
        composition.thaw();
    }

    bool isWanted(const platform::DesktopWindow& window) const {
        if (!_isFiltered) return true;
        const auto known = _known.find(window.window);
        return known != _known.end() && known->second == window.opening && !_excluded.count(window.window);
    }

    std::string imageName() const {
        const auto* const end = std::find(std::begin(_block.imageName), std::end(_block.imageName), u'\0');
        return {std::begin(_block.imageName), end};
    }

    const SharedMemory _memory;
    const ControlBlock& _block;
    std::optional<platform::Surface> _surface;
    // The last shared memory, kept for the next picture.
    SharedMemory _image;
    std::string _imageName;
    std::set<xcb_window_t> _excluded;
    // Each window with the number of its opening.
    std::map<xcb_window_t, unsigned> _known;
    // Without a filter, pictures show all windows.
    bool _isFiltered = false;
};

UINT messageOf(const char* name) {
    return RegisterWindowMessageA((std::string("MagMessageMagMessage") + name).c_str());
}

// Also works when that process is killed, or when this program hangs.
void endWith(pid_t process) {
    const int descriptor = static_cast<int>(syscall(SYS_pidfd_open, process, 0));
    if (descriptor < 0 || getppid() != process) std::_Exit(EXIT_SUCCESS);
    std::thread([descriptor] {
        pollfd end{descriptor, POLLIN, 0};
        while (poll(&end, 1, -1) <= 0) {
        }
        std::_Exit(EXIT_SUCCESS);
    }).detach();
}

void answerQuestions(DWORD peer, Painter& painter) {
    const UINT exit = RegisterWindowMessageA("MagMessageExit"), capture = messageOf("Capture"),
               captured = messageOf("CaptureResponse"), setFilter = messageOf("SetFilter"),
               filterSet = messageOf("SetFilterResponse");
    PostThreadMessageW(peer, messageOf("GiveChildBirthResponse"), GetCurrentThreadId(), 0);
    MSG message;
    while (GetMessageW(&message, nullptr, 0, 0) > 0 && message.message != exit &&
           message.message != WM_CLOSE) {
        if (message.message == capture) {
            const auto high = [](auto value) { return static_cast<int>(value >> 16 & 0xFFFF); };
            const auto low = [](auto value) { return static_cast<int>(value & 0xFFFF); };
            const bool isPainted =
                painter.canPaint() && painter.paint(high(message.wParam), low(message.wParam),
                                                    high(message.lParam), low(message.lParam));
            const DWORD result = isPainted ? 0 : painter.canPaint() ? failed : failedForEver;
            PostThreadMessageW(peer, captured, result, 0);
        } else if (message.message == setFilter) {
            PostThreadMessageW(peer, filterSet, painter.readFilter() ? 0 : failed, 0);
        }
    }
}

} // namespace

int main(int count, char** values) try {
    if (count != 6) throw std::runtime_error("The screen server starts this program when it needs it.");
    endWith(getppid());
    // A thread needs a window to receive messages of other processes.
    constexpr char windowClass[] = "QDMSupport";
    WNDCLASSA type{};
    type.lpfnWndProc = DefWindowProcW;
    type.lpszClassName = windowClass;
    RegisterClassA(&type);
    CreateWindowExA(0, windowClass, windowClass, 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
    Painter painter(values[5]);
    answerQuestions(static_cast<DWORD>(std::stoul(values[4])), painter);
    return EXIT_SUCCESS;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return EXIT_FAILURE;
}
