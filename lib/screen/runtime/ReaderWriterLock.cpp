#include "screen/runtime/ReaderWriterLock.h"

#include <algorithm>
#include <utility>

#include "processthreadsapi.h"
#include "screen/runtime/Waiting.h"

bool CQDMRWLock::isWritten(DWORD byOtherThan) const {
    return std::any_of(_holds.begin(), _holds.end(), [&](const auto& entry) {
        return entry.first != byOtherThan && entry.second.exclusive > 0;
    });
}

bool CQDMRWLock::isHeld(DWORD byOtherThan) const {
    return std::any_of(_holds.begin(), _holds.end(), [&](const auto& entry) {
        return entry.first != byOtherThan && !entry.second.isUpgrading;
    });
}

bool CQDMRWLock::AcquireShared(DWORD thread, DWORD timeout) {
    Lock lock(_mutex);
    if (_holds.count(thread) == 0 &&
        !QDMWaitFor(_changed, lock, timeout, [&] { return _waitingWriters == 0 && !isWritten(thread); })) {
        return false;
    }
    ++_holds[thread].shared;
    return true;
}

bool CQDMRWLock::AcquireExclusive(DWORD thread, DWORD timeout) {
    Lock lock(_mutex);
    const auto own = _holds.find(thread);
    if (own == _holds.end() || own->second.exclusive == 0) {
        const bool isReader = own != _holds.end();
        if (isReader) own->second.isUpgrading = true;
        ++_waitingWriters;
        _changed.notify_all();
        bool isFree = QDMWaitFor(_changed, lock, timeout, [&] { return !isHeld(thread); });
        --_waitingWriters;
        if (isReader) {
            // A writer has overtaken this thread. Wait for its end, then go on reading.
            if (!isFree) _changed.wait(lock, [&] { return !isWritten(thread); });
            own->second.isUpgrading = false;
            isFree = isFree || !isHeld(thread);
        }
        _changed.notify_all();
        if (!isFree) return false;
    }
    ++_holds[thread].exclusive;
    return true;
}

void CQDMRWLock::release(DWORD thread, int Holds::*kind) {
    const std::lock_guard lock(_mutex);
    const auto own = _holds.find(thread);
    if (own == _holds.end() || own->second.*kind == 0) return;
    --(own->second.*kind);
    if (own->second.shared == 0 && own->second.exclusive == 0) _holds.erase(own);
    _changed.notify_all();
}

void CQDMRWLock::ReleaseShared(DWORD thread) {
    release(thread, &Holds::shared);
}

void CQDMRWLock::ReleaseExclusive(DWORD thread) {
    release(thread, &Holds::exclusive);
}

bool CQDMLightRWLock::TryAcquireShared(DWORD timeout) {
    std::unique_lock lock(_mutex);
    if (!QDMWaitFor(_changed, lock, timeout, [this] { return _writers == 0; })) return false;
    ++_readers;
    return true;
}

bool CQDMLightRWLock::AcquireExclusive(DWORD timeout) {
    std::unique_lock lock(_mutex);
    ++_writers;
    const bool isFree = QDMWaitFor(_changed, lock, timeout, [this] { return _readers == 0 && !_isWritten; });
    if (isFree) {
        _isWritten = true;
    } else {
        --_writers;
        _changed.notify_all();
    }
    return isFree;
}

void CQDMLightRWLock::ReleaseShared() {
    const std::lock_guard lock(_mutex);
    --_readers;
    _changed.notify_all();
}

void CQDMLightRWLock::ReleaseExclusive() {
    const std::lock_guard lock(_mutex);
    --_writers;
    _isWritten = false;
    _changed.notify_all();
}

CQDMRWLockGuard::CQDMRWLockGuard(CQDMRWLock& lock, Mode mode) : _lock(lock), _mode(mode) {
    mode == Shared ? lock.AcquireShared(GetCurrentThreadId(), INFINITE)
                   : lock.AcquireExclusive(GetCurrentThreadId(), INFINITE);
}

void CQDMRWLockGuard::Unlock() {
    if (std::exchange(_isReleased, true)) return;
    const auto thread = GetCurrentThreadId();
    _mode == Shared ? _lock.ReleaseShared(thread) : _lock.ReleaseExclusive(thread);
}
