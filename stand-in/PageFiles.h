#pragma once

#include "Request.h"

// The files of the technician's page lie in the folder "page" beside the program, which the build links to
// their sources: a change is there with the next reload.
inline constexpr std::string_view pagePath = "/page/";
Response answerPageFile(const Request& request);
