/*
 * Reads the stacks of a running process with libdwfl and writes them as text. Process first lists
 * the loaded modules and attaches, then collects plain addresses of all threads through the
 * callbacks addThread and addFrame. Only after that are the addresses turned into functions,
 * source lines and module offsets, so the slow search for symbols does not happen during the walk.
 * Libraries in memory are looked up in the parent of this program, so their symbols are found only
 * if that is the process described.
 */
#include "Stacks.h"

#include <cxxabi.h>
#include <elfutils/libdwfl.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>
#include <vector>

namespace {

// Enough to show which function has called itself too often.
constexpr std::size_t longestStack = 128;

struct Frame {
    Dwarf_Addr address;
    // The thread was stopped in this function, and does not wait for a call to return.
    bool isActive;
};

struct Stack {
    pid_t thread;
    std::vector<Frame> frames;
    // Why the stack ends here.
    std::string end;
};

int addFrame(Dwfl_Frame* state, void* result) {
    auto& stack = *static_cast<Stack*>(result);
    Frame frame{};
    // The walk starts at the innermost function, so the 128 frames kept are the latest calls. A
    // further frame is not stored, but marked by the dots.
    if (stack.frames.size() == longestStack) {
        stack.end = "...";
        return DWARF_CB_ABORT;
    }
    if (!dwfl_frame_pc(state, &frame.address, &frame.isActive)) return DWARF_CB_ABORT;
    stack.frames.push_back(frame);
    return DWARF_CB_OK;
}

int addThread(Dwfl_Thread* thread, void* stacks) {
    Stack stack{dwfl_thread_tid(thread), {}, {}};
    // A walk can fail after some good frames. Those are worth keeping, so the error is shown only
    // when there are none.
    if (dwfl_thread_getframes(thread, addFrame, &stack) != 0 && stack.frames.empty()) {
        stack.end = dwfl_errmsg(-1);
    }
    static_cast<std::vector<Stack>*>(stacks)->push_back(std::move(stack));
    // Go on in any case, so that one unreadable thread does not hide the others.
    return DWARF_CB_OK;
}

// A crashed thread is still in the function that reports the crash. Below that are the system's call of this
// function, which counts as active, and the place of the crash.
void skipReporting(std::vector<Frame>& frames) {
    const auto isActive = [](const Frame& frame) { return frame.isActive; };
    if (frames.empty()) return;
    // The first frame is active itself, so the search begins at the second. If frames 0 and 3 are
    // active, 0 to 3 are erased and frame 4 becomes the first. Without a second active frame, the
    // stack stays whole.
    const auto signal = std::find_if(frames.begin() + 1, frames.end(), isActive);
    if (signal != frames.end()) frames.erase(frames.begin(), signal + 1);
}

std::string readable(const char* symbol) {
    int status = 0;
    const std::unique_ptr<char, decltype(&std::free)> name(
        abi::__cxa_demangle(symbol, nullptr, nullptr, &status), std::free);
    // The result is null for names that are not mangled, such as those of C functions. They are
    // shown as they are.
    return name ? name.get() : symbol;
}

template <typename... Values>
std::string format(const char* pattern, Values... values) {
    char text[64];
    // Longer text is cut to 63 characters, so use this for numbers only, not for names.
    std::snprintf(text, sizeof(text), pattern, values...);
    return text;
}

// The client keeps some libraries in its own memory, see platform/security/OwnLibrary.h. There is no file
// with that name, but the process has it open.
int findFile(Dwfl_Module* module, void** ours, const char* name, Dwarf_Addr base, char** path, Elf** file) {
    if (std::strncmp(name, "/memfd:", 7) != 0)
        return dwfl_linux_proc_find_elf(module, ours, name, base, path, file);
    std::error_code error;
    for (const auto& opened :
         std::filesystem::directory_iterator("/proc/" + std::to_string(getppid()) + "/fd", error)) {
        if (std::filesystem::read_symlink(opened, error) != name) continue;
        *path = strdup(name);
        return open(opened.path().c_str(), O_RDONLY | O_CLOEXEC);
    }
    return -1;
}

class Process {
public:
    explicit Process(pid_t id) : _id(id), _dwfl(dwfl_begin(&callbacks), dwfl_end) {
        // The modules must be reported before attaching, since libdwfl learns the architecture
        // from them. The first error is kept for problem(), and stacks() then returns nothing.
        _error = dwfl_linux_proc_report(_dwfl.get(), id);
        dwfl_report_end(_dwfl.get(), nullptr, nullptr);
        if (_error == 0) _error = dwfl_linux_proc_attach(_dwfl.get(), id, false);
    }

    std::vector<Stack> stacks() const {
        std::vector<Stack> stacks;
        if (_error == 0) dwfl_getthreads(_dwfl.get(), addThread, &stacks);
        return stacks;
    }

    std::string describe(const Stack& stack) const {
        std::ifstream file("/proc/" + std::to_string(_id) + "/task/" + std::to_string(stack.thread) +
                           "/comm");
        std::string name;
        std::getline(file, name);
        auto text = "Thread " + std::to_string(stack.thread) + " \"" + name + "\"\n";
        for (std::size_t i = 0; i < stack.frames.size(); ++i) {
            text += format("%3zu  ", i) + describe(stack.frames[i]) + '\n';
        }
        // Five spaces are the width of a frame's number and the gap behind it, so this lines up
        // with the functions.
        if (!stack.end.empty()) text += "     " + stack.end + '\n';
        return text;
    }

    std::string problem() const {
        // Negative codes are errors of libdwfl, positive ones are errno values.
        return _error < 0 ? dwfl_errmsg(-1) : _error > 0 ? std::strerror(_error) : "";
    }

private:
    std::string describe(const Frame& frame) const {
        // A return address points behind the call, which may be another line or function.
        const auto address = frame.isActive ? frame.address : frame.address - 1;
        Dwfl_Module* const module = dwfl_addrmodule(_dwfl.get(), address);
        if (!module) return format("0x%llx", static_cast<unsigned long long>(frame.address));

        Dwarf_Addr start = 0;
        const char* const file =
            dwfl_module_info(module, nullptr, &start, nullptr, nullptr, nullptr, nullptr, nullptr);
        GElf_Off offset = 0;
        GElf_Sym symbol;
        const char* const function =
            dwfl_module_addrinfo(module, address, &offset, &symbol, nullptr, nullptr, nullptr);
        // Without a symbol, the file and offset at the end of the line still identify the place.
        std::string text = function ? readable(function) : "?";
        int line = 0;
        if (Dwfl_Line* const source = dwfl_module_getsrc(module, address)) {
            if (const char* const name = dwfl_lineinfo(source, nullptr, &line, nullptr, nullptr, nullptr)) {
                text += std::string("  ") + name + ':' + std::to_string(line);
            }
        }
        // The offset is that of the original address, not of the one reduced for the search. A
        // return address of 0x5234 in a module that starts at 0x4000 gives +0x1234.
        return text + "  (" + std::filesystem::path(file).filename().string() +
               format("+0x%llx)", static_cast<unsigned long long>(frame.address - start));
    }

    // libdwfl keeps a pointer to this, so it must live longer than the session.
    static const Dwfl_Callbacks callbacks;

    const pid_t _id;
    const std::unique_ptr<Dwfl, decltype(&dwfl_end)> _dwfl;
    int _error = 0;
};

const Dwfl_Callbacks Process::callbacks = {findFile, dwfl_standard_find_debuginfo, nullptr, nullptr};

} // namespace

std::string describeStacks(pid_t id, pid_t crashedThread) {
    const Process process(id);
    auto stacks = process.stacks();
    if (stacks.empty()) return "The stacks could not be read: " + process.problem() + "\n";
    const auto crashed = std::find_if(stacks.begin(), stacks.end(),
                                      [&](const Stack& stack) { return stack.thread == crashedThread; });
    if (crashed != stacks.end()) {
        // Do this before the rotation, after which the iterator refers to another stack. The
        // rotation keeps the order of the others: threads 10, 11, 12 with a crash in 12 become 12,
        // 10, 11.
        skipReporting(crashed->frames);
        std::rotate(stacks.begin(), crashed, crashed + 1);
    }
    std::string text;
    for (const auto& stack : stacks) text += process.describe(stack) + '\n';
    return text;
}
