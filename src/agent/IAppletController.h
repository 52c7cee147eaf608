#pragma once

#include <functional>
#include <string>

namespace solvane::unattended {

// Downloads the parameters of a session, and packages of the session client.
class IAppletController {
public:
    // Whether the new "params.json" lies in the work folder.
    using Completion = std::function<void(bool saved)>;
    // Called after the download: by then, another session may be about to begin.
    using AreWanted = std::function<bool()>;

    virtual ~IAppletController() = default;

    // Starts a package, from the cache if it is there.
    virtual void startApplet(const std::string& downloadUrl, const std::string& binariesUrl,
                             const std::string& paramsUrl, const std::string& version) = 0;
    virtual void cacheApplet(const std::string& binariesUrl, const std::string& version) = 0;
    // Calls `completion` once, on the main thread.
    virtual void downloadParams(const std::string& paramsUrl, AreWanted areWanted, Completion completion) = 0;
};

} // namespace solvane::unattended
