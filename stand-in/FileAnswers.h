#pragma once

#include "Request.h"
#include "Service.h"

// Transfers the files of a session over HTTP. A client offers and accepts files on its link. It sends and
// fetches them at /Transfer/Upload?guid=ID and /Transfer/Download?guid=ID.
Response takeClientsFile(Service& service, Request& request);
Response giveClientTechniciansFile(Service& service, Request& request);

// The technician's page needs only one request for each transfer. The events follow from it: PUT
// ?session=NUMBER&name=NAME and GET ?file=ID.
inline constexpr std::string_view pageFilesPath = "/page/files";
Response exchangeTechniciansFile(Service& service, Request& request);
