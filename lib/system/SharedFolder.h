#pragma once

// Puts the message queues between the client's processes into a folder of the installation. Include this
// instead of the library's own header: it has to come first.

#define BOOST_INTERPROCESS_SHARED_DIR_FUNC

// A process that is killed while it uses a queue leaves it locked. Whoever comes next gives up after this time,
// with an exception, instead of waiting for ever. All who use a queue have to see it with the same switches.
#define BOOST_INTERPROCESS_ENABLE_TIMEOUT_WHEN_LOCKING
#define BOOST_INTERPROCESS_TIMEOUT_WHEN_LOCKING_DURATION_MS 500

#include <boost/interprocess/detail/workaround.hpp>
// Queues are files there, not shared memory that every process of the computer finds by its name.
#undef BOOST_INTERPROCESS_POSIX_SHARED_MEMORY_OBJECTS

#include <boost/interprocess/ipc/message_queue.hpp>

namespace boost::interprocess::ipcdetail {

// "ipc" in the application-data folder, made when missing. Throws an interprocess_exception when it can't be.
void get_shared_dir(std::string& folder);

} // namespace boost::interprocess::ipcdetail
