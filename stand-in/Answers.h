#pragma once

#include "Request.h"
#include "Service.h"

// Finds who answers a path, and has the answer made.
Response answer(Service& service, Request& request);
