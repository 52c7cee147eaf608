#pragma once

#include <condition_variable>
#include <map>
#include <mutex>

#include "windef.h"

// The reader-writer lock. It allows many readers or one writer. A thread can lock it again, and a reader can
// become the writer. While a writer waits, no new reader gets in.
class CQDMRWLock {
public:
    // The time is in milliseconds. 0 tries once, INFINITE waits without a limit.
    bool AcquireShared(DWORD thread, DWORD timeout);
    bool AcquireExclusive(DWORD thread, DWORD timeout);
    void ReleaseShared(DWORD thread);
    void ReleaseExclusive(DWORD thread);

private:
    struct Holds {
        int shared = 0;
        int exclusive = 0;
        // Has stopped reading, and waits to become the writer.
        bool isUpgrading = false;
    };
    using Lock = std::unique_lock<std::mutex>;

    bool isWritten(DWORD byOtherThan) const;
    bool isHeld(DWORD byOtherThan) const;
    void release(DWORD thread, int Holds::*kind);

    std::mutex _mutex;
    std::condition_variable _changed;
    std::map<DWORD, Holds> _holds;
    int _waitingWriters = 0;
};

// A simpler lock for short times. It does not know its owners, so a thread must not lock it twice.
class CQDMLightRWLock {
public:
    bool TryAcquireShared(DWORD timeout);
    bool AcquireExclusive(DWORD timeout);
    void ReleaseShared();
    void ReleaseExclusive();

    // For std::shared_lock and std::lock_guard.
    void lock_shared() { TryAcquireShared(INFINITE); }
    void unlock_shared() { ReleaseShared(); }
    void lock() { AcquireExclusive(INFINITE); }
    void unlock() { ReleaseExclusive(); }

private:
    std::mutex _mutex;
    std::condition_variable _changed;
    int _readers = 0;
    // All waiting writers, and the active one.
    int _writers = 0;
    bool _isWritten = false;
};

// Holds the lock for the calling thread until it is destroyed or released.
class CQDMRWLockGuard {
public:
    enum Mode { Shared, Exclusive };

    CQDMRWLockGuard(CQDMRWLock& lock, Mode mode);
    ~CQDMRWLockGuard() { Unlock(); }
    CQDMRWLockGuard(const CQDMRWLockGuard&) = delete;
    CQDMRWLockGuard& operator=(const CQDMRWLockGuard&) = delete;

    void Unlock();

private:
    CQDMRWLock& _lock;
    const Mode _mode;
    bool _isReleased = false;
};
