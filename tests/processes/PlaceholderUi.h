#pragma once

#include <functional>
#include <memory>

#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "qt-platform/IQtSocketPlugin.h"

namespace solvane::ui {

// Whoever plays the person in front of the process. Lives until the process ends.
using MakeCustomer = std::function<std::shared_ptr<void>(interprocess::IIpcController&, IQtSocketPlugin&,
                                                         common::ITaskQueue&)>;

// Stands in for the tray interface until that exists, so that the process checker has something to keep
// running: it takes part in the links between processes, writes its log, and ends when it is told to. Tests
// also put it in the place of the customer's windows, with a customer.
int placeholderUiMain(const MakeCustomer& makeCustomer = {});

} // namespace solvane::ui
