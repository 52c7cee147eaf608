#pragma once

#include <filesystem>

#include "platform/system/ExitCodes.h"
#include "platform/system/Identity.h"
#include "platform/system/Object.h"

namespace platform {

// The object behind a process handle.
class Process : public Object {
public:
    virtual DWORD id() const = 0;
    virtual Identity identity() const = 0;
    virtual std::filesystem::path executable() const = 0;
    virtual bool hasEnded() const { return false; }
    // Returns nothing while the process runs, or when its end was not stored.
    virtual std::optional<DWORD> exitCode() const { return std::nullopt; }
    virtual DWORD terminate(DWORD exitCode) = 0;
};

// A process of the host.
class HostProcess final : public Process {
public:
    // Returns null when the machine has no such process. Never opens the host's first process, a group of
    // processes, or a process of another machine. An ended process is found while its exit code is stored.
    static std::shared_ptr<HostProcess> open(DWORD id);
    // For a process that this one has just started, even if it has already ended.
    static std::shared_ptr<HostProcess> ofChild(DWORD id, Identity identity,
                                                std::filesystem::path executable);

    HostProcess(ProcessKey key, int descriptor, Identity identity, std::filesystem::path executable);
    ~HostProcess() override;

    std::optional<bool> wait(std::chrono::milliseconds timeout) override;

    const ProcessKey& key() const { return _key; }
    // For poll: readable when the process has ended.
    int descriptor() const { return _descriptor; }

    DWORD id() const override { return _key.id; }
    Identity identity() const override { return _identity; }
    std::filesystem::path executable() const override { return _executable; }
    bool hasEnded() const override;
    std::optional<DWORD> exitCode() const override;
    DWORD terminate(DWORD exitCode) override;

private:
    const ProcessKey _key;
    // Always refers to this process, even if another one gets its id. -1 when the process had already ended.
    const int _descriptor;
    const Identity _identity;
    const std::filesystem::path _executable;
    const ExitCodes _exitCodes;
};

// Also accepts the handle of GetCurrentProcess(). Returns null for a handle of another kind.
std::shared_ptr<Process> processOf(HANDLE handle);

} // namespace platform
