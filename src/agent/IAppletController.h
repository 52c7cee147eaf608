#pragma once

#include <functional>
#include <string>

namespace solvane::unattended {

// Fetches what a session of this agent starts from.
class IAppletController {
public:
    // Whether "params.json" now lies in the work folder, new and whole.
    using Completion = std::function<void(bool saved)>;
    // Asked when they have come: by then, another session may be about to begin.
    using AreWanted = std::function<bool()>;

    virtual ~IAppletController() = default;

    // Gets the package, from its cache if it can, and starts it.
    virtual void startApplet(const std::string& downloadUrl, const std::string& binariesUrl,
                             const std::string& paramsUrl, const std::string& version) = 0;
    virtual void cacheApplet(const std::string& binariesUrl, const std::string& version) = 0;
    // Answered once, on the main thread, unless the controller goes before.
    virtual void downloadParams(const std::string& paramsUrl, AreWanted areWanted, Completion completion) = 0;
};

} // namespace solvane::unattended
