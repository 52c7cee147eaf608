#include "common/messages/MessageMap.h"

#include "text/IgnoreCase.h"
#include "text/Text.h"
#include "windows.h"

namespace common {

bool MessageMap::load(int resource) {
    const auto found = FindResourceW(nullptr, MAKEINTRESOURCEW(resource), RT_RCDATA);
    if (!found) return false;
    const auto data = static_cast<const char*>(LockResource(LoadResource(nullptr, found)));
    auto table = unpackMessageTable({data, SizeofResource(nullptr, found)});
    if (!table) return false;

    const std::lock_guard guard(_mutex);
    _language = nullptr;
    _table = std::move(*table);
    return setLanguage(L"en");
}

bool MessageMap::setLanguage(const std::wstring& tag) {
    const std::lock_guard guard(_mutex);
    return select(tag) || (tag.find(L'-') != std::wstring::npos && select(tag.substr(0, tag.find(L'-'))));
}

bool MessageMap::select(const std::wstring& tag) {
    _language = nullptr;
    for (const auto& language : _table.languages) {
        if (!_language && equalsIgnoringCase(text::toUtf8(language.tag), text::toUtf8(tag)))
            _language = &language;
    }
    return _language;
}

const std::wstring& MessageMap::getText(std::uint32_t message) const {
    static const std::wstring unknown;
    const std::lock_guard guard(_mutex);
    if (_language && message < _language->texts.size() && !_language->texts[message].empty()) {
        return _language->texts[message];
    }
    return message < _table.english.size() ? _table.english[message] : unknown;
}

std::wstring MessageMap::formatV(std::uint32_t message, const std::vector<std::wstring>& values) const {
    const std::lock_guard guard(_mutex);
    auto text = getText(message);
    for (std::size_t i = 0; i < values.size(); ++i) {
        const auto place = L"${" + std::to_wstring(i) + L"}";
        const auto found = text.find(place);
        if (found != std::wstring::npos) text.replace(found, place.size(), values[i]);
    }
    return text;
}

} // namespace common
