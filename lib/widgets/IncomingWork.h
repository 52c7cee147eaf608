#pragma once

#include <functional>

class QObject;

// Does what the technician, the servers or another process want of the windows, in the order in which it
// comes. Only a little is done at a time, and the customer's clicks come in between: a technician who sends
// thousands of lines does not keep the customer from the buttons.
//
// Each piece of work has to be a small one. It is dropped when its object has gone. Main thread only.
void doIncoming(QObject* object, std::function<void()> work);
bool hasIncomingWork();
