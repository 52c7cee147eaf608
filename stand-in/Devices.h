#pragma once

#include <map>
#include <memory>

#include "Device.h"
#include "Page.h"

// The path of the agent's package.
inline constexpr char packagePath[] = "/downloadUnattended";
inline constexpr char updatePath[] = "/downloadUnattended?update";

// The computers that technicians can reach without their users, and their companies. With a folder, both are
// stored in "devices" there, and loaded after a restart.
class Devices {
public:
    // Which tokens an agent may use to open a link.
    enum class Admission { Known, Any, None };

    Devices(Page& page, const std::filesystem::path& folder);

    // Throws when there is no such device.
    Device& find(unsigned number) const;
    const std::vector<std::unique_ptr<Device>>& all() const { return _all; }

    // Allows one computer to install the agent. Returns the code for that installation.
    std::string invite(const std::string& company);
    Response settings(Request& request);

    // The next agent that asks for an update gets this version. After that, agents are told that they are up
    // to date.
    void offerUpdate(std::string version) { _offeredVersion = std::move(version); }
    // The package for a new installation or an update. The build makes both as separate targets. A command
    // can choose others.
    const std::filesystem::path& package(bool isUpdate) const { return isUpdate ? _update : _package; }
    void choosePackage(const std::filesystem::path& file) { _package = _update = file; }
    void onPackageSent(bool isUpdate);
    Response update(const Request& request) const;

    void setAdmission(Admission admission) { _admission = admission; }

    // The device of the agent that opens a link with this request. Null when its token is unknown.
    Device* join(Device::Client& client, const Request& request);

private:
    const std::string& tokenOf(const std::string& company);
    Device& add(Device::Facts facts);
    Device& addNew(const std::string& company, const std::string& installation, const std::string& token);
    Journal journal(const std::string& name) const;

    const Device::TellPage _tellPage;
    const std::filesystem::path _folder;
    std::vector<std::unique_ptr<Device>> _all;
    // By the ids of the companies.
    std::map<std::string, std::string> _companyTokens;
    // The installation codes, with their companies.
    std::map<std::string, std::string> _invitations;
    Admission _admission = Admission::Known;
    std::string _offeredVersion;
    std::filesystem::path _package;
    std::filesystem::path _update;
};
