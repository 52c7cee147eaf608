#pragma once

#include <map>
#include <mutex>

#include "common/params/IParams.h"

namespace common {

// The parameters as one process sees them: some have another value here, which stands in no file and reaches
// no other process, nor the next one. Only who is given this view sees it; everything else is read and
// written beneath.
//
// Any thread may call it where it may call the parameters beneath.
class ProcessParams final : public IParams {
public:
    // They must outlive the object.
    explicit ProcessParams(IParams& params) : _params(params) {}

    void setHere(const std::string& key, const std::string& value);

    using IParams::getValue;
    using IParams::hasValue;
    using IParams::removeValue;
    using IParams::setValue;
    void lock() override { _params.lock(); }
    void unlock() override { _params.unlock(); }
    AccessLevel accessLevel() const override { return AccessLevel::ReadWrite; }
    std::set<std::string> keys() const override;

    std::string getValue(const std::string& key, const std::string& defaultValue = {}) const override;

private:
    bool setValue(const std::string& key, const std::string& value, bool persist = false) override {
        return _params.setValue(key, value, persist);
    }
    bool hasValue(const std::string& key) const override { return !getValue(key).empty(); }
    bool removeValue(const std::string& key) override { return _params.removeValue(key); }

    IParams& _params;
    mutable std::mutex _mutex;
    std::map<std::string, std::string> _values;
};

} // namespace common
