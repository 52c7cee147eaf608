#include "support/Reach.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>
#include <stdexcept>

#include "common/ScopedHandle.h"
#include "support/ServerProcess.h"
#include "system/ProgramStart.h"
#include "text/Text.h"
#include "windows.h"

namespace {

bool hasLine(const std::string& text, const std::vector<std::string>& parts) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        if (std::all_of(parts.begin(), parts.end(),
                        [&](const auto& part) { return line.find(part) != line.npos; }))
            return true;
    }
    return false;
}

} // namespace

Reach::Reach() {
    trustAuthority();
    machine.play("set consent accept");
}

std::string Reach::installation(const std::string& company, const std::filesystem::path& package,
                                const std::string& host) const {
    const auto invitation = service.tell("invite " + company);
    const auto code = invitation.substr(invitation.find("code ") + 5, 20);
    const auto url = service.url();
    const auto address = host.empty() ? url : "https://" + host + url.substr(url.rfind(':'));
    return package.string() + " -settings '" + address + "/unattendedSettings?code=" + code + '\'';
}

void Reach::install(const std::string& company) const {
    if (!installs(company)) throw std::runtime_error("The agent could not be installed");
}

void Reach::remove(const std::string& company) const {
    common::ScopedHandle remover;
    if (!common::util::startElevated(folder(company) / "VeyradeskUnattendedRemover.exe", {}, remover) ||
        WaitForSingleObject(remover.get(), 60'000) != WAIT_OBJECT_0)
        throw std::runtime_error("The agent's remover did not do its work");
}

bool Reach::isRemoved(const std::string& company) const {
    // The entry of a running service is only deleted at the next restart.
    return Installation::waitFor([&] {
        return !std::filesystem::exists(folder(company)) &&
               !hasLine(machine.play("services"), {"RemoteSupport_" + company, "automatic"});
    });
}

std::filesystem::path Reach::folder(const std::string& company) const {
    return machine.machine().folder() / "Program Files" / "Veyradesk Remote Support Unattended" / company;
}

std::wstring Reach::serviceOf(const std::string& company) {
    return L"VDKRemoteSupport_" + text::toWide(company);
}

bool Reach::shows(const std::string& question, const std::vector<std::string>& parts,
                  std::chrono::seconds limit) const {
    return Installation::waitFor([&] { return hasLine(service.tell(question), parts); }, limit);
}
