#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace solvane::unattended {

// Downloads and installs one kind of package. SelfUpdate sets the state and the version of a self-update.
class IUpdateController {
public:
    enum class State : std::int32_t { Idle, Downloading, Downloaded, Installing, Installed };
    // Called once, on the main thread, possibly before the operation returns.
    using Completion = std::function<void(bool success)>;

    virtual ~IUpdateController() = default;

    virtual void downloadUpdate(const std::string& url, const std::string& version,
                                Completion completion) = 0;
    virtual void installUpdate(const std::wstring& serviceName, Completion completion) = 0;
    virtual bool hasDownloadedUpdate() const = 0;
    virtual bool isInProgress() const = 0;
    virtual std::wstring getFilePath() const = 0;

    virtual void setState(State state) = 0;
    virtual State getState() const = 0;
    virtual void setVersion(const std::string& version) = 0;
    virtual std::string getVersion() const = 0;
};

} // namespace solvane::unattended
