#pragma once

#include "windef.h"
#include "winerror.h"
#include "winbase.h"
