#pragma once

#include <map>
#include <memory>

#include "Device.h"
#include "Page.h"

// Where the agent's package is.
inline constexpr char packagePath[] = "/downloadUnattended";
inline constexpr char updatePath[] = "/downloadUnattended?update";

// The computers within reach, and the companies that they belong to. When it is given a folder, both are kept
// in "devices" there, and known again after a restart.
class Devices {
public:
    // Which tokens open a link for an agent.
    enum class Admission { Known, Any, None };

    Devices(Page& page, const std::filesystem::path& folder);

    // Throws when there is none.
    Device& find(unsigned number) const;
    const std::vector<std::unique_ptr<Device>>& all() const { return _all; }

    // Lets one computer in, which then asks for the parameters of an installation with this code.
    std::string invite(const std::string& company);
    Response settings(Request& request);

    // The next agent that asks for an update gets this version, and whoever asks after that is up to date.
    void offerUpdate(std::string version) { _offeredVersion = std::move(version); }
    // What brings the agent to a computer, and every update: the one that the build makes as a target of its
    // own, or another.
    const std::filesystem::path& package(bool isUpdate) const { return isUpdate ? _update : _package; }
    void choosePackage(const std::filesystem::path& file) { _package = _update = file; }
    void onPackageSent(bool isUpdate);
    Response update(const Request& request) const;

    void setAdmission(Admission admission) { _admission = admission; }

    // An agent whose link begins with this request. Nothing when its token is unknown.
    Device* join(Device::Client& client, const Request& request);

private:
    const std::string& tokenOf(const std::string& company);
    Device& add(Device::Facts facts);
    Device& addNew(const std::string& company, const std::string& installation, const std::string& token);
    Journal journal(const std::string& name) const;

    const Device::TellPage _tellPage;
    const std::filesystem::path _folder;
    std::vector<std::unique_ptr<Device>> _all;
    // By their ids.
    std::map<std::string, std::string> _companyTokens;
    // The companies that the codes belong to.
    std::map<std::string, std::string> _invitations;
    Admission _admission = Admission::Known;
    std::string _offeredVersion;
    std::filesystem::path _package;
    std::filesystem::path _update;
};
