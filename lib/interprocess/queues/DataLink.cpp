/*
 * Keeps this process's inbox, a message queue in a mapped file, and puts encoded frames into the
 * inboxes of others. init must come first: it sets the size limit that send checks and makes the
 * queue that receive empties through _buffer. Sending and receiving use the queue's try calls, so
 * a full or empty queue returns at once. A lock that is never released shows up as a timeout,
 * which a sender reports as Busy and the owner answers with a new queue.
 */
#include "system/SharedFolder.h"

#include "interprocess/queues/DataLink.h"

#include <boost/interprocess/file_mapping.hpp>
#include <boost/interprocess/mapped_region.hpp>
#include <cstring>
#include <filesystem>
#include <string_view>
#include <utility>

#include "common/logging/Masking.h"
#include "windows.h"

using namespace std::chrono_literals;

namespace interprocess {
namespace {

namespace fs = std::filesystem;
namespace queues = boost::interprocess;
using queues::interprocess_exception;
using queues::message_queue;

// By then, the owner of a broken inbox has noticed it.
constexpr auto pauseAfterLock = 1s;

// Asks the library for its own folder, so that the space check, the mapping and the rename meet
// the very file that message_queue opens by name.
fs::path fileOf(const std::string& queue) {
    std::string folder;
    queues::ipcdetail::get_shared_dir(folder);
    return fs::path(folder) / queue;
}

} // namespace

// message_queue doesn't hand out its memory, so forget needs a mapping of its own to reach the
// bytes.
struct DataLink::Queue {
    message_queue queue;
    // The queue's memory, mapped a second time.
    queues::mapped_region memory;

    // Overwrites a message that has been read. It would stay in the file until a hundred others have come,
    // also after the process has ended.
    void forget(std::string_view bytes) const {
        // The whole frame is the pattern, with its names and id, which makes a match with another
        // message unlikely. Nothing happens if the bytes are no longer there.
        void* const place = memmem(memory.get_address(), memory.get_size(), bytes.data(), bytes.size());
        // Unlike memset, this is not optimised away, although nobody reads the bytes afterwards.
        if (place) explicit_bzero(place, bytes.size());
    }
};

DataLink::DataLink(std::string installationId, std::string name, std::unique_ptr<common::ILogger> logger)
    : _installationId(std::move(installationId)), _name(std::move(name)), _logger(std::move(logger)) {
    _logger->debug("Constructing datalink, name: %s", _name.c_str());
    _logger->setSubName(_name);
}

DataLink::~DataLink() {
    _logger->debug("Destroying datalink, name: %s", _name.c_str());
}

bool DataLink::init(std::uint32_t maxMessages, std::uint32_t maxMessageSize) {
    _logger->debug("Initializing datalink, name: %s", _name.c_str());
    // Both limits are kept because makeQueue needs them again when it replaces a broken inbox.
    _maxMessages = maxMessages;
    _maxMessageSize = maxMessageSize;
    // try_receive throws if the buffer is smaller than the queue's largest message.
    _buffer.resize(maxMessageSize);
    return makeQueue();
}

// The queue gets its name only when it is finished. A process that opens an unfinished one would wait for
// ever.
bool DataLink::makeQueue() {
    _queue.reset();
    try {
        const auto name = queueName(_name);
        const auto file = fileOf(name);
        const auto unfinished = name + "." + std::to_string(GetCurrentProcessId()) + ".new";
        // An earlier process with the same id may have left such a file, and create_only would
        // then throw.
        message_queue::remove(unfinished.c_str());
        // The queue is a mapped file. On a full disk, writing to it would end the process.
        const auto size = static_cast<std::uintmax_t>(_maxMessages) * (_maxMessageSize + 64) + 4096;
        // For 100 messages of 1000 bytes, size is 100 * 1064 + 4096 = 110496 bytes.
        if (fs::space(file.parent_path()).available < size) {
            _logger->error("unable to create ipc message queue: '%s'", "the disk is full");
            return false;
        }
        queues::permissions ownerOnly(0600);
        // The mapping starts empty, since its file exists only once the queue before it has been
        // constructed.
        _queue.reset(new Queue{
            {queues::create_only, unfinished.c_str(), _maxMessages, _maxMessageSize, ownerOnly}, {}});
        const queues::file_mapping mapping(fileOf(unfinished).c_str(), queues::read_write);
        // The region stays valid after the local file_mapping is gone.
        _queue->memory = queues::mapped_region(mapping, queues::read_write);
        // Replaces an older inbox in one step. Mappings belong to the file and not to its name, so
        // _queue stays usable, while a process that still has the old inbox open keeps writing to
        // the old one.
        fs::rename(fileOf(unfinished), file);
        return true;
    } catch (const std::exception& error) {
        _logger->error("unable to create ipc message queue: '%s'", error.what());
        _queue.reset();
        return false;
    }
}

DataLink::Result DataLink::send(const DataLinkFrame& frame, bool quiet) {
    const auto queue = queueName(frame.to);
    // Checked here as well, so that the payload is masked only when the line will be written.
    if (!quiet && _logger->level() <= common::ILogger::Level::Trace) {
        _logger->trace("Sending msg to: %s (%s) Id: %lld Message: %s", frame.to.c_str(), queue.c_str(),
                       static_cast<long long>(frame.id), common::maskJson(frame.payload).c_str());
    }
    const auto bytes = frame.encode();
    if (bytes.size() > _maxMessageSize) {
        _logger->warning("message size is (%zu) bigger than max message size (%u) after adding metadata",
                         frame.payload.size(), _maxMessageSize);
        return Result::Failed;
    }
    const auto locked = _locked.find(queue);
    // After a timeout at 10 s, sends to this inbox return Busy until 11 s without touching it;
    // then the entry is dropped and the inbox is tried again.
    if (locked != _locked.end() && Clock::now() < locked->second) return Result::Busy;
    _locked.erase(queue);
    return trySend(queue, bytes);
}

// Opened each time, since the other process may have made its inbox anew.
DataLink::Result DataLink::trySend(const std::string& queue, const std::string& bytes) {
    try {
        message_queue inbox(queues::open_only, queue.c_str());
        // False means that the inbox is full. The priority is the same for each frame, so they are
        // read in the order they came.
        if (inbox.try_send(bytes.data(), bytes.size(), 0)) return Result::Sent;
        common::logErrorRateLimited(*_logger, 10s, "Something went wrong, try send failed. Filename: %s",
                                    queue.c_str());
        return Result::Busy;
    } catch (const interprocess_exception& error) {
        common::logErrorRateLimited(*_logger, 10s, "unable to send message, error: '%s'! Filename: %s",
                                    error.what(), queue.c_str());
        // A missing inbox, for one, won't get better by waiting. A lock timeout may, once the
        // owner has made a new queue.
        if (error.get_error_code() != queues::timeout_when_locking_error) return Result::Failed;
        _locked[queue] = Clock::now() + pauseAfterLock;
        return Result::Busy;
    }
}

std::optional<DataLinkFrame> DataLink::receive() {
    if (!_queue) {
        _logger->error("MessageQueue is not initialed");
        return std::nullopt;
    }
    for (std::size_t size = 0; tryReceive(size);) {
        if (size == 0) {
            _logger->warning("Empty message received");
            continue;
        }
        auto frame = DataLinkFrame::decode({_buffer.data(), size}, *_logger);
        // Also catches a frame that decode gave up on, because its addressee is then empty.
        if (frame.to != _name) {
            _logger->warning("message addressee ('%s') different then destination ('%s')", frame.to.c_str(),
                             _name.c_str());
        } else if (frame.payload.empty()) {
            _logger->warning("Buffer is empty in message");
        } else {
            // If masking changes the payload, it holds something that shouldn't be kept, so its
            // bytes are wiped from the file too. The frame has its own copies.
            if (common::maskJson(frame.payload) != frame.payload) _queue->forget({_buffer.data(), size});
            return frame;
        }
    }
    return std::nullopt;
}

bool DataLink::tryReceive(std::size_t& size) {
    try {
        unsigned priority = 0;
        return _queue->queue.try_receive(_buffer.data(), _buffer.size(), size, priority);
    } catch (const interprocess_exception& error) {
        _logger->error("unable to receive message: '%s'", error.what());
        if (error.get_error_code() == queues::timeout_when_locking_error && makeQueue()) {
            _logger->warning(
                "A process has ended while it wrote to the message queue. The queue was made "
                "anew; what lay in the old one is gone.");
        }
        // Also after a new queue was made, as that one starts empty; the next call reads from it.
        return false;
    }
}

void DataLink::stop() {
    _logger->debug("Stopping datalink, name: %s", _name.c_str());
    // Only closes the inbox; its file stays, and receive reports an error until init is called
    // again.
    _queue.reset();
}

} // namespace interprocess
