#pragma once

#include <filesystem>

#include "common/params/Params.h"

namespace loggerprocess {

// The layers of the logger process's parameters. A higher number is asked first.
enum ParamsPriority { Mandatory, Session, CommandLine };

// Reads the parameter file of the installation's main process. Can be called again for a new file. Returns
// its path.
std::filesystem::path addSessionParams(common::Params& params);
// Reads the mandatory parameters from the folder of that file.
void addMandatoryParams(common::Params& params, const std::filesystem::path& sessionFile);

} // namespace loggerprocess
