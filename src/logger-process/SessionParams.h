#pragma once

#include <filesystem>

#include "common/params/Params.h"

namespace loggerprocess {

// The layers of the logger process's parameters. A higher number is asked first.
enum ParamsPriority { Mandatory, Session, CommandLine };

// Reads the parameter file of the installation's main process, again when it was read before. Where it lies.
std::filesystem::path addSessionParams(common::Params& params);
// From beside that file.
void addMandatoryParams(common::Params& params, const std::filesystem::path& sessionFile);

} // namespace loggerprocess
