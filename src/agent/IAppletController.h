#pragma once

#include <functional>
#include <string>

namespace solvane::unattended {

// Fetches what a session of this agent starts from.
class IAppletController {
public:
    // Whether "params.json" now lies in the work folder, new and whole.
    using Completion = std::function<void(bool saved)>;

    virtual ~IAppletController() = default;

    // Gets the package, from its cache if it can, and starts it.
    virtual void startApplet(const std::string& downloadUrl, const std::string& binariesUrl,
                             const std::string& paramsUrl, const std::string& version) = 0;
    virtual void cacheApplet(const std::string& binariesUrl, const std::string& version) = 0;
    // Answered once, on the main thread, unless the controller goes before. Only the latest call counts: what
    // comes late for an earlier one is not saved.
    virtual void downloadParams(const std::string& paramsUrl, Completion completion) = 0;
    // Nobody waits for them any more.
    virtual void forgetParams() = 0;
};

} // namespace solvane::unattended
