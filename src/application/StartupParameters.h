#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "common/params/Params.h"
#include "system/ApplicationType.h"

namespace common {

// The configuration of a main process: its parameter layers, its work folder (which becomes the current
// directory) and the values that every later component reads. The first start in a work folder also writes
// "mandatory.json", the lowest layer of all later ones.
struct StartupParameters {
    StartupParameters(const std::vector<std::string>& arguments, helper::ApplicationType type,
                      ILogger& logger);

    // The unattended agent in offline mode turns into the customer-attended application.
    helper::ApplicationType type;
    // Names the process in its log.
    std::string processName;
    // "params.json" or "unattended.json".
    std::string fileName;
    std::filesystem::path workFolder;
    const std::unique_ptr<Params> params;

private:
    void nameProcess();
    void chooseLanguage();
    void chooseMonitoring();
    // Stores the installation's own parameters, also those from the command line.
    void keepInFile();
    void turnIntoCustomerApplication();
    void findCompany();
    void addMandatoryLayer();
    void nameHost();
    void addRegistryLayer();

    ILogger& _logger;
};

} // namespace common
