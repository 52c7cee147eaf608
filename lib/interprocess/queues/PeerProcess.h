#pragma once

#include <memory>
#include <string>

#include "common/ScopedHandle.h"

namespace interprocess {

// The process at the other end of a link. What lies in an inbox does not tell whether anybody will read it.
class PeerProcess {
public:
    // Of this kind and this installation. Null when none runs.
    static std::shared_ptr<const PeerProcess> find(const std::string& name);

    bool isRunning() const;
    DWORD id() const { return _id; }

private:
    explicit PeerProcess(DWORD id);

    const DWORD _id;
    const common::ScopedHandle _process;
};

} // namespace interprocess
