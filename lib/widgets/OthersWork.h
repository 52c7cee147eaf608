#pragma once

#include <functional>

class QObject;

// Does what others want of the windows: the technician, the servers, another process. Everything in the order
// in which it came, but only a little at a time, and what the customer does goes in between. So nobody keeps
// the windows from hearing a click, however much they send, as long as each piece of work is a small one.
//
// What the customer does never waits here. Work for an object that has gone is dropped. Main thread only.
void doForOthers(QObject* object, std::function<void()> work);
// Whether any of it is left.
bool hasWorkForOthers();
