#pragma once

#include "Request.h"
#include "Service.h"

// Finds the function for the request's path, and returns its answer.
Response answer(Service& service, Request& request);
