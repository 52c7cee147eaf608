#pragma once

#include <mutex>

#include "common/messages/IMessageMap.h"
#include "text/MessageTable.h"

namespace common {

class MessageMap final : public IMessageMap {
public:
    bool load(int resource) override;
    bool setLanguage(const std::wstring& tag) override;
    const std::wstring& getText(std::uint32_t message) const override;
    std::wstring formatV(std::uint32_t message, const std::vector<std::wstring>& values) const override;

private:
    bool select(const std::wstring& tag);

    mutable std::recursive_mutex _mutex;
    MessageTable _table;
    // Null for English.
    const MessageTable::Language* _language = nullptr;
};

} // namespace common
