#include "ui/Outbox.h"

#include <algorithm>
#include <filesystem>
#include <set>
#include <utility>

#include "text/Random.h"
#include "text/json/JsonRecord.h"

namespace solvane::ui {

using namespace interprocess::ipcmessages;

JSON_RECORD(SentItems::Item, id, name, content, earlier)

namespace {

constexpr char member[] = "items";

// A service that has just come tells the chat so far. What is in it has not been lost.
constexpr std::int64_t patienceMs = 5000;

void tell(interprocess::IIpcController& ipcController, const IpcMessage& message) {
    ipcController.send(helper::ApplicationType::Attended, persistence::json_serialize(message));
}

ChatMessage lineOf(const SentItems::Item& item, bool isRepeated) {
    return {0, item.id, {}, {item.content}, true, isRepeated};
}

} // namespace

SentItems::SentItems(common::ISafeStore& store, std::string key) : _store(store), _key(std::move(key)) {
    rapidjson::Document document;
    const auto kept = _store.getValue(_key);
    if (!kept.empty() && !persistence::readJson(kept, document))
        persistence::JsonObjectReader(document).read(member, _items);
}

const SentItems::Item& SentItems::add(const std::string& name, const std::string& content) {
    _items.push_back({common::util::generateUuid(), name, content, _inChat[name]});
    keep();
    return _items.back();
}

void SentItems::onReturned(const std::string& name, const std::string& idInChat) {
    _inChat[name].push_back(idInChat);
    const auto item = std::find_if(_items.begin(), _items.end(), [&](const Item& each) {
        return each.name == name &&
               std::find(each.earlier.begin(), each.earlier.end(), idInChat) == each.earlier.end();
    });
    if (item == _items.end()) return;
    _items.erase(item);
    for (auto& other : _items) {
        if (other.name == name) other.earlier.push_back(idInChat);
    }
    keep();
}

void SentItems::keep() {
    if (_items.empty()) {
        _store.removeValue(_key);
        return;
    }
    rapidjson::Document document(rapidjson::kObjectType);
    persistence::JsonObjectWriter(document, document.GetAllocator()).write(member, _items);
    _store.setValue(_key, persistence::toJsonText(document));
}

Outbox::Outbox(interprocess::IIpcController& ipcController, common::ITaskQueue& queue,
               const common::IParams& params)
    : _ipcController(ipcController), _queue(queue), _content(std::make_shared<Content>(params)) {}

void Outbox::write(const std::string& text) {
    tell(_ipcController, lineOf(_content->lines.add(text, text), false));
}

void Outbox::offerFile(const std::string& path) {
    _content->files.add(std::filesystem::path(path).filename().string(), path);
    tell(_ipcController, FileSendRequest{path});
}

void Outbox::onLineReturned(const ChatMessage& line) {
    _content->lines.onReturned(line.message.value, line.messageId);
}

void Outbox::onFileReturned(const common::FileTransferInfo& file) {
    _content->files.onReturned(file.name, file.guid);
}

void Outbox::onServiceConnected() {
    // The service knows a line by its id, and a file by nothing: one that is offered from now on is not lost.
    std::set<std::string> files;
    for (const auto& file : _content->files.all()) files.insert(file.id);
    if (files.empty() && _content->lines.all().empty()) return;
    _queue.push(
        [&ipcController = _ipcController, files, weakContent = std::weak_ptr(_content)](bool&,
                                                                                        std::uint32_t) {
            const auto content = weakContent.lock();
            if (!content) return;
            for (const auto& line : content->lines.all()) tell(ipcController, lineOf(line, true));
            for (const auto& file : content->files.all()) {
                if (files.count(file.id)) tell(ipcController, FileSendRequest{file.content});
            }
        },
        patienceMs);
}

} // namespace solvane::ui
