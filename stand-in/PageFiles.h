#pragma once

#include "Request.h"

// The files of the technician's page are in the folder "page" beside the program. The build links it to the
// sources, so a change appears when the page is reloaded.
inline constexpr std::string_view pagePath = "/page/";
Response answerPageFile(const Request& request);
