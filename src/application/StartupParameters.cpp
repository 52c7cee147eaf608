#include "application/StartupParameters.h"

#include <utility>

#include <boost/asio/ip/host_name.hpp>
#include <boost/assert.hpp>

#include "common/Folders.h"
#include "common/messages/Languages.h"
#include "common/params/CommandLineParams.h"
#include "common/params/ComputerParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "common/params/RegistryParams.h"
#include "deployment/Settings.h"
#include "system/AgentPrograms.h"
#include "system/Services.h"
#include "system/Sessions.h"
#include "system/SystemInformation.h"
#include "text/Random.h"
#include "text/Text.h"
#include "windows.h"

namespace common {
namespace {

// A higher number is asked first.
enum Priority { Mandatory, Computed, File, Registry, CommandLine };

using helper::isAgent;

} // namespace

StartupParameters::StartupParameters(const std::vector<std::string>& arguments, helper::ApplicationType type,
                                     ILogger& logger)
    : type(type), params(std::make_unique<Params>()), _logger(logger) {
    auto computed = std::make_unique<ComputerParams>();
    computed->setValue(param::HostId, computeHostId());
    params->addLayer(std::move(computed), Computed);
    params->addLayer(CommandLineParams::create(arguments), CommandLine);
    _logger.info("Params: %s", params->maskedDump().c_str());

    enterWorkFolder(*params);
    workFolder = util::getCurrentDirectory();
    nameProcess();
    // If the main file is lost, a copy of "mandatory.json" takes its place. So the parameters outlive the
    // loss of either file.
    std::error_code isThere;
    std::filesystem::copy_file(mandatoryFile, fileName, isThere);
    // A running session may have started this launcher to become a service. Both would write the whole file,
    // and the launcher's values are the older ones.
    const bool isBesideSession = params->hasValue(param::regsvc) && params->hasValue(param::starterpid);
    const auto access = isBesideSession ? IParams::AccessLevel::ReadOnly : IParams::AccessLevel::ReadWrite;
    params->addLayer(openMainFile(fileName, access), File);
    auto mandatory = openMandatoryFile();
    const bool isFirstStart = mandatory->keys().empty();
    if (!isFirstStart) params->addLayer(std::move(mandatory), Mandatory);
    if (isAgent(type)) params->setValue(param::SessionType, "Unattended");
    chooseLanguage();
    chooseMonitoring();
    keepInFile();
    turnIntoCustomerApplication();
    params->setValue(param::ApplicationType, std::to_string(static_cast<int>(this->type)));
    if (isAgent(type)) findCompany();
    if (isFirstStart) {
        params->setValue(param::StartedBy, text::toUtf8(wts::GetServedUserName()));
        addMandatoryLayer();
    }
    nameHost();
    addRegistryLayer();
}

void StartupParameters::nameProcess() {
    if (type == helper::ApplicationType::Attended) {
        fileName = sessionFile;
        processName = params->hasValue(param::regsvc) ? "SecondaryService" : "Service";
    } else if (isAgent(type)) {
        fileName = agentFile;
        processName = "Unattended";
    } else {
        BOOST_ASSERT_MSG(false, "Not supported application type");
    }
}

// The language of the system counts more than a stored one.
void StartupParameters::chooseLanguage() {
    const auto locale = getThreadLocaleName();
    _logger.info("Current locale, retrieved from OS: %s", locale.c_str());
    if (!locale.empty()) params->setValue(param::Lang, locale);
}

void StartupParameters::chooseMonitoring() {
    const auto baseUrl = params->getValue(param::BaseUrl);
    if (baseUrl.empty()) {
        _logger.error("Base url not found in params.");
        _logger.error("Product environment is unkonown.");
        return;
    }
    const auto contains = [&](const char* mark) { return baseUrl.find(mark) != std::string::npos; };
    const bool development = contains("dev-") || contains("dev01") || contains("stage");
    const std::string monitoringUrl =
        development ? deployment::developmentMonitoringUrl : deployment::productionMonitoringUrl;
    params->setValue(param::MonitoringUrl, monitoringUrl.empty() ? baseUrl : monitoringUrl);
    params->setValue(param::MonitoringApiKey, deployment::monitoringApiKey);
}

void StartupParameters::keepInFile() {
    if (!params->hasValue(param::InstallationId))
        params->setValue(param::InstallationId, util::generateRandomString(10));
    if (!params->hasValue(param::Salt)) params->setValue(param::Salt, util::generateRandomString(16));
    for (const auto& kept : std::initializer_list<param::Parameter>{
             param::CompanyId, param::Encrypted, param::HostId, param::InstallationId, param::LogLevel,
             param::NoDel, param::Offline, param::Salt, param::Service, param::ServiceName,
             param::WtsStartingSessionId, param::WtsStartingUsername})
        if (params->hasValue(kept)) params->setValue(kept, params->getValue(kept));
}

void StartupParameters::turnIntoCustomerApplication() {
    if (type != helper::ApplicationType::Unattended || !params->getBool(param::Offline, false)) return;
    type = helper::ApplicationType::CustomerAttendedApp;
    processName = "CustomerAttendedApp";
}

// The service's name has the company in it. The process checker removes a service with a wrong name.
void StartupParameters::findCompany() {
    if (params->hasValue(param::CompanyId)) return;
    _logger.warning("CompanyId is missing, trying to get it from parent folder name");
    const auto company = util::getCompanyOfFolder();
    if (company.empty()) {
        return _logger.error(
            "Cannot retrieve companyId from parent folder name because it is not a valid CompanyId format: "
            "%s",
            util::getModuleDirectory().filename().c_str());
    }
    _logger.info("CompanyId recovered from folder name: %s", company.c_str());
    params->setValue(param::CompanyId, company);
}

void StartupParameters::addMandatoryLayer() {
    params->setValue(param::WorkFolder, workFolder.string());
    const bool isService = params->getBool(param::regsvc, false) || params->getBool(param::Service, false);
    if (isService && !params->hasValue(param::ServiceName)) {
        params->setValue(param::ServiceName,
                         text::toUtf8(serviceutils::getServiceName(type, params.get(), false)));
    }
    // These parameters are for this start alone.
    params->exportToJsonFile(mandatoryFile, {param::regsvc.name, param::delsvc.name, param::starterpid.name});
    params->addLayer(openMandatoryFile(), Mandatory);
}

void StartupParameters::nameHost() {
    if (params->hasValue(param::HostName)) return;
    boost::system::error_code error;
    const auto name = boost::asio::ip::host_name(error);
    if (error) {
        _logger.warning("Could not get host name. Error message: %s", error.message().c_str());
    } else {
        params->setValue(param::HostName, name);
    }
}

void StartupParameters::addRegistryLayer() {
    if (type != helper::ApplicationType::Unattended) return;
    const auto companyId = params->getValue(param::CompanyId);
    if (companyId.empty()) {
        _logger.error("Parameter: %s is missing", "CompanyId");
        return;
    }
    params->addLayer(std::make_unique<RegistryParams>(util::agentKey(companyId),
                                                      std::make_unique<Logger>("RegistryParams"),
                                                      IParams::AccessLevel::ReadWrite),
                     Registry);
}

} // namespace common
