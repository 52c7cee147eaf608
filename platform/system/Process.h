#pragma once

#include <filesystem>

#include "platform/system/ExitCodes.h"
#include "platform/system/Identity.h"
#include "platform/system/Object.h"

namespace platform {

// What a process handle stands for.
class Process : public Object {
public:
    virtual DWORD id() const = 0;
    virtual Identity identity() const = 0;
    virtual std::filesystem::path executable() const = 0;
    virtual bool hasEnded() const { return false; }
    // Nothing while it runs, and when nobody noted its end.
    virtual std::optional<DWORD> exitCode() const { return std::nullopt; }
    virtual DWORD terminate(DWORD exitCode) = 0;
};

// A process of the host.
class HostProcess final : public Process {
public:
    // Nothing when the machine has no such process. Never the host's first process, a group of processes or a
    // process of another machine. One that has ended is found while its exit code is known.
    static std::shared_ptr<HostProcess> open(DWORD id);
    // One that this process has just started, even if it has ended since.
    static std::shared_ptr<HostProcess> ofChild(DWORD id, Identity identity,
                                                std::filesystem::path executable);

    HostProcess(ProcessKey key, int descriptor, Identity identity, std::filesystem::path executable);
    ~HostProcess() override;

    std::optional<bool> wait(std::chrono::milliseconds timeout) override;

    const ProcessKey& key() const { return _key; }
    // For poll: readable once the process has ended.
    int descriptor() const { return _descriptor; }

    DWORD id() const override { return _key.id; }
    Identity identity() const override { return _identity; }
    std::filesystem::path executable() const override { return _executable; }
    bool hasEnded() const override;
    std::optional<DWORD> exitCode() const override;
    DWORD terminate(DWORD exitCode) override;

private:
    const ProcessKey _key;
    // Stands for this very process, whatever becomes of its id; -1 when it had ended before.
    const int _descriptor;
    const Identity _identity;
    const std::filesystem::path _executable;
    const ExitCodes _exitCodes;
};

// The one for GetCurrentProcess() as well; null for a handle of another kind.
std::shared_ptr<Process> processOf(HANDLE handle);

} // namespace platform
