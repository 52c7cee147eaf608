#pragma once

#include "Request.h"
#include "Service.h"

// The ways of a session's files over HTTP. A client offers and takes files on its link, and sends and fetches
// them here, at /Transfer/Upload?guid=ID and /Transfer/Download?guid=ID.
Response takeClientsFile(Service& service, Request& request);
Response giveClientTechniciansFile(Service& service, Request& request);

// The technician's page sends and fetches with one request, and the events follow from that:
// PUT ?session=NUMBER&name=NAME and GET ?file=ID.
inline constexpr std::string_view pageFilesPath = "/page/files";
Response exchangeTechniciansFile(Service& service, Request& request);
