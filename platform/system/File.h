#pragma once

#include "platform/system/Object.h"

namespace platform {

// Owns an open file.
class File final : public Object {
public:
    explicit File(int descriptor) : _descriptor(descriptor) {}
    ~File() override;

    int descriptor() const { return _descriptor; }

private:
    const int _descriptor;
};

} // namespace platform
