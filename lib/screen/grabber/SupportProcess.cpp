#include "screen/grabber/SupportProcess.h"

#include <cstring>

#include "common/Folders.h"
#include "screen/runtime/Guid.h"
#include "screen/runtime/Results.h"
#include "system/ProgramStart.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace {

constexpr int attempts = 3;
constexpr DWORD endMs = 10'000;
// The answer of a support process that can never do its work.
constexpr DWORD failedForEver = 0x83FF000A;

} // namespace

// The shared memory with the support process. The layout is fixed.
struct CQDMMagnifierWithSupportProc::ControlBlock {
    std::int32_t area[4];
    std::uint32_t excludedCount;
    std::uint8_t excluded[MaxExcludedWindows][8];
    char16_t imageName[268];
};

CQDMMagnifierWithSupportProc::CQDMMagnifierWithSupportProc()
    : TQDMLogFacilityW("ScrGrabberWithSupport"), _id(CQDMGuid::Create().ToText()) {
    static_assert(sizeof(ControlBlock) == 756);
}

std::unique_ptr<CQDMMagnifierWithSupportProc> CQDMMagnifierWithSupportProc::Create(
    const CQDMRect& area, const CQDMWindows& excluded, const QDMSupportProcessArguments& arguments) {
    std::unique_ptr<CQDMMagnifierWithSupportProc> support(new CQDMMagnifierWithSupportProc);
    if (!support->_memory.Create(support->_id, sizeof(ControlBlock))) return nullptr;
    support->_block = static_cast<ControlBlock*>(support->_memory.GetView());
    const std::int32_t edges[] = {area.left, area.top, area.right, area.bottom};
    std::copy(std::begin(edges), std::end(edges), support->_block->area);
    if (!support->setExcludedWindows(excluded)) return nullptr;
    for (int i = 1; i <= attempts; ++i) {
        if (support->start(arguments)) {
            support->Log(QDMLogLevel::Info, "Support process was created.");
            return support;
        }
        support->Log(QDMLogLevel::Warning, "%d. attempt to create 32-bit support process failed!", i);
    }
    return nullptr;
}

CQDMMagnifierWithSupportProc::~CQDMMagnifierWithSupportProc() {
    stop();
}

bool CQDMMagnifierWithSupportProc::start(const QDMSupportProcessArguments& arguments) {
    const auto program = common::util::getModuleDirectory() / "QDMSupportM32.exe";
    auto line = text::quoted(text::toWide(program.string()));
    for (const auto& argument : arguments)
        line += L' ' + (argument.empty() ? L"<empty>" : text::quoted(argument));
    line += text::toWide(' ' + std::to_string(_messenger.GetThreadId()) + ' ' + _id);
    if (!common::util::startProgram(program, {line}, _process)) {
        Log(QDMLogLevel::Error, "Failed to create the screen grabber support process! Error message: %s",
            QDMGetLastErrorText().c_str());
        _process = {};
        return false;
    }
    if (_messenger.WaitForBirth(_process.hProcess)) return true;
    // A late answer would be taken for the answer to the next request.
    TerminateProcess(_process.hProcess, 1);
    stop();
    return false;
}

void CQDMMagnifierWithSupportProc::stop() {
    if (!_process.hProcess) return;
    CQDMMagMessenger::SendExit(_process.dwThreadId);
    if (WaitForSingleObject(_process.hProcess, endMs) != WAIT_OBJECT_0) {
        Log(QDMLogLevel::Error, "Waiting for the support process to terminate has timed out!");
        TerminateProcess(_process.hProcess, 1);
    }
    CloseHandle(_process.hProcess);
    CloseHandle(_process.hThread);
    _process = {};
}

QDMGrabResult CQDMMagnifierWithSupportProc::Capture(const CQDMIpcImageBuffer& image, const CQDMRect& rect) {
    // Each number holds two coordinates.
    const auto pack = [](LONG high, LONG low) {
        return static_cast<std::uint32_t>(high) << 16 | (low & 0xFFFF);
    };
    const auto& name = image.GetName();
    *std::copy(name.begin(), name.end(), _block->imageName) = u'\0';
    const auto result = _messenger.Ask(CQDMMagMessenger::Capture, pack(rect.left, rect.top),
                                       pack(rect.Width(), rect.Height()), _process.hProcess);
    if (result == failedForEver) return QDMGrabResult::FailedForEver;
    return result == QDMSuccess ? QDMGrabResult::Done : QDMGrabResult::Failed;
}

bool CQDMMagnifierWithSupportProc::SetFilter(const CQDMWindows& excluded) {
    return setExcludedWindows(excluded) &&
           _messenger.Ask(CQDMMagMessenger::SetFilter, 0, 0, _process.hProcess) == QDMSuccess;
}

bool CQDMMagnifierWithSupportProc::setExcludedWindows(const CQDMWindows& windows) {
    if (windows.size() > MaxExcludedWindows) {
        Log(QDMLogLevel::Error, "There are %zu windows to hide, of which it can hide %zu only.",
            windows.size(), MaxExcludedWindows);
        return false;
    }
    auto* entry = _block->excluded;
    for (const auto& window : windows) {
        const auto handle = reinterpret_cast<ULONG_PTR>(window.GetHandle());
        // The lower half with its sign.
        const std::int64_t number = static_cast<std::int32_t>(handle & 0xFFFFFFFF);
        std::memcpy(*entry++, &number, sizeof number);
    }
    _block->excludedCount = static_cast<std::uint32_t>(windows.size());
    return true;
}
