#pragma once

// Puts the message queues between the client's processes into a folder of the installation. Include this
// instead of the library's own header: it has to come first.

#define BOOST_INTERPROCESS_SHARED_DIR_FUNC

// A process that is killed while it uses a queue leaves it locked. The next process gets an exception after
// this time, and does not wait for ever. All processes need the same switches.
#define BOOST_INTERPROCESS_ENABLE_TIMEOUT_WHEN_LOCKING
#define BOOST_INTERPROCESS_TIMEOUT_WHEN_LOCKING_DURATION_MS 500

#include <boost/interprocess/detail/workaround.hpp>
// Makes the queues files in that folder: every process of the computer could find shared memory by its name.
#undef BOOST_INTERPROCESS_POSIX_SHARED_MEMORY_OBJECTS

#include <boost/interprocess/ipc/message_queue.hpp>

namespace boost::interprocess::ipcdetail {

// Returns "ipc" in the application-data folder, and makes it when it is missing. Throws an
// interprocess_exception when it can't be made.
void get_shared_dir(std::string& folder);

} // namespace boost::interprocess::ipcdetail
