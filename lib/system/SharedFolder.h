#pragma once

// Puts the message queues between the client's processes into a folder of the installation. Include this
// instead of the library's own header: it has to come first.

#define BOOST_INTERPROCESS_SHARED_DIR_FUNC

#include <boost/interprocess/detail/workaround.hpp>
// Queues are files there, not shared memory that every process of the computer finds by its name.
#undef BOOST_INTERPROCESS_POSIX_SHARED_MEMORY_OBJECTS

#include <boost/interprocess/ipc/message_queue.hpp>

namespace boost::interprocess::ipcdetail {

// "ipc" in the application-data folder, made when missing. Throws an interprocess_exception when it can't be.
void get_shared_dir(std::string& folder);

} // namespace boost::interprocess::ipcdetail
