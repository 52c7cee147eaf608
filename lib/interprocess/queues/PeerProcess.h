#pragma once

#include <memory>
#include <string>

#include "common/ScopedHandle.h"

namespace interprocess {

// The process at the other end of a link. An inbox alone does not tell whether its process still runs.
class PeerProcess {
public:
    // The process of this kind in this installation. Null when none runs.
    static std::shared_ptr<const PeerProcess> find(const std::string& name);

    bool isRunning() const;
    DWORD id() const { return _id; }

private:
    explicit PeerProcess(DWORD id);

    const DWORD _id;
    const common::ScopedHandle _process;
};

} // namespace interprocess
