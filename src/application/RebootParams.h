#pragma once

#include <string>

#include "common/params/IParams.h"
#include "common/params/Parameters.h"

namespace common {

// The parameters for the start after a restart of the computer.
class IRebootParams {
public:
    virtual ~IRebootParams() = default;

    virtual bool isRebooted() const = 0;
    virtual void setRebooted(bool value) = 0;
    virtual std::string installationId() const = 0;
    virtual std::string chatUrl() const = 0;
    virtual std::string pinCode() const = 0;
};

class RebootParams final : public IRebootParams {
public:
    explicit RebootParams(IParams& params) : _params(params) {}

    bool isRebooted() const override { return _params.getBool(param::Rebooted, false); }
    void setRebooted(bool value) override { _params.setBool(param::Rebooted, value); }
    std::string installationId() const override { return _params.getValue(param::InstallationId); }
    std::string chatUrl() const override { return _params.getValue(param::ChatUrl); }
    std::string pinCode() const override { return _params.getValue(param::PinCode); }

private:
    IParams& _params;
};

} // namespace common
