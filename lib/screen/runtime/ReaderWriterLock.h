#pragma once

#include <condition_variable>
#include <map>
#include <mutex>

#include "windef.h"

// Many may read, or one may write. A thread that holds it may take it again, also the other way: who reads
// can become the writer. Writers go first: while one waits, nobody new begins to read.
class CQDMRWLock {
public:
    // Milliseconds; 0 tries once, INFINITE waits.
    bool AcquireShared(DWORD thread, DWORD timeout);
    bool AcquireExclusive(DWORD thread, DWORD timeout);
    void ReleaseShared(DWORD thread);
    void ReleaseExclusive(DWORD thread);

private:
    struct Holds {
        int shared = 0;
        int exclusive = 0;
        // Reads no more, and waits for the others to end.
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

// The same for what is held only briefly: it does not know who holds it, so nobody may take it twice.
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
    // The one that writes included.
    int _writers = 0;
    bool _isWritten = false;
};

// Holds it for the calling thread until it goes, or is told to let go.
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
