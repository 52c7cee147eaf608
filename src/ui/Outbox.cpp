#include "ui/Outbox.h"

#include <algorithm>
#include <filesystem>
#include <set>
#include <utility>

#include "text/Random.h"

namespace solvane::ui {

using common::UnreturnedItems;
using namespace interprocess::ipcmessages;

namespace {

constexpr char draftKey[] = "HalfWrittenLine";

void tell(interprocess::IIpcController& ipcController, const IpcMessage& message) {
    ipcController.send(helper::ApplicationType::Attended, persistence::json_serialize(message));
}

ChatMessage messageOf(const UnreturnedItems::Item& line, bool isRepeated) {
    return {0, line.id, {}, {line.name}, true, isRepeated};
}

IpcMessage messageOf(const UnreturnedItems::Item& wish) {
    if (wish.path.empty()) return FileTransferCancelled{wish.id};
    return FileTransferDownload{wish.id, wish.path, wish.replacedTime};
}

const UnreturnedItems::Item& keep(UnreturnedItems& items, UnreturnedItems::Item item) {
    item.id = common::util::generateUuid();
    items.add(std::move(item));
    items.keep();
    return items.all().back();
}

} // namespace

Outbox::Outbox(interprocess::IIpcController& ipcController, common::ITaskQueue& queue,
               const common::IParams& params)
    : _ipcController(ipcController), _queue(queue), _content(std::make_shared<Content>(params)) {}

void Outbox::write(const std::string& text) {
    const auto& line = keep(_content->lines, {{}, text, true});
    const auto& lines = _content->lines.all();
    const bool isFirst =
        std::count_if(lines.begin(), lines.end(), [&](const auto& each) { return each.name == text; }) == 1;
    if (isFirst || !_content->areLinesRepeated) tell(_ipcController, messageOf(line, false));
}

void Outbox::offerFile(const std::string& path) {
    keep(_content->files, {{}, std::filesystem::path(path).filename().string(), true, path});
    tell(_ipcController, FileSendRequest{path});
}

std::vector<std::string> Outbox::unsentLines() const {
    std::vector<std::string> texts;
    for (const auto& line : _content->lines.all()) texts.push_back(line.name);
    return texts;
}

std::string Outbox::draft() const {
    return _content->store.content().getValue(draftKey);
}

void Outbox::keepDraft(const std::string& text) {
    if (text != draft()) _content->store.content().setValue(draftKey, text);
}

void Outbox::onLineReturned(const ChatMessage& line) {
    _content->lines.onReturned(line.message.value, line.messageId);
    if (_content->lines.all().empty()) _content->areLinesRepeated = false;
}

void Outbox::takeFile(const std::string& guid, const std::string& path, std::int64_t replacedTime) {
    wish({guid, {}, true, path, {}, 0, replacedTime});
}

void Outbox::saveFile(const std::string& guid, const std::string& path) {
    if (!_content->wishes.find(guid)) takeFile(guid, path, 0);
}

void Outbox::cancelFile(const std::string& guid) {
    wish({guid});
}

void Outbox::wish(UnreturnedItems::Item wish) {
    _content->wishes.remove(wish.id);
    tell(_ipcController, messageOf(wish));
    _content->wishes.add(std::move(wish));
    _content->wishes.keep();
}

void Outbox::onFile(const common::FileTransferInfo& file, bool isNew) {
    using Status = common::FileTransferInfo::Status;
    if (isNew && file.sender.empty() && !file.isFetched()) _content->files.onReturned(file.name, file.guid);
    const auto* const wish = _content->wishes.find(file.guid);
    if (!wish) return;
    const bool isWaiting = file.status == Status::New;
    const bool isHeard = wish->path.empty() ? !isWaiting && file.status != Status::InProgress
                                            : !isWaiting || file.problem != common::FileProblem::None;
    if (isHeard) return _content->wishes.remove(file.guid);
    // The main process may not have known the file yet when the customer clicked.
    tell(_ipcController, messageOf(*wish));
}

void Outbox::onMainProcessConnected() {
    // The main process knows a line by its id, but would send a file twice. So only the files are repeated
    // that the customer has offered before now.
    std::set<std::string> files;
    for (const auto& file : _content->files.all()) files.insert(file.id);
    const int service = ++_content->service;
    _content->areLinesRepeated = !_content->lines.all().empty();
    if (files.empty() && !_content->areLinesRepeated) return;
    _queue.push(
        [&ipcController = _ipcController, service, files, weakContent = std::weak_ptr(_content)](
            bool& runAgain, std::uint32_t) mutable {
            const auto content = weakContent.lock();
            if (!content || content->service != service) return;
            for (const auto& line : content->lines.all()) tell(ipcController, messageOf(line, true));
            for (const auto& file : content->files.all()) {
                if (files.count(file.id)) tell(ipcController, FileSendRequest{file.path});
            }
            files.clear();
            runAgain = content->areLinesRepeated = !content->lines.all().empty();
        },
        patienceMs);
}

} // namespace solvane::ui
