#pragma once

#include <map>
#include <mutex>

#include "common/params/IParams.h"

namespace common {

// The parameters with some values that count only in this process. Those are in no file, and only users of
// this object see them. All other calls go to the parameters below.
//
// As safe on several threads as the parameters below.
class ProcessParams final : public IParams {
public:
    // The parameters must outlive this object.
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
