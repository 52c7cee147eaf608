#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "system/ISafeStore.h"

namespace common {

// Keeps the lines and files that the customer has sent, until the servers return them in the chat. A returned
// item has the same name and a new id. Of two equal lines, each return removes one. The store is protected,
// and outlives the process: customers write about themselves.
class UnreturnedItems {
public:
    struct Item {
        std::string id;
        // The text in the chat.
        std::string name = {};
        // Whether the chat's history was known when the item was added. An older line with the same name is
        // not its return.
        bool isAfterChat = false;
        // The file's path.
        std::string path = {};
        // The ids of the earlier items with the same name. The next process gets those from the servers
        // again.
        std::vector<std::string> earlier = {};
        // The file's size, and when the file that it may replace was last changed.
        std::int64_t size = 0;
        std::int64_t replacedTime = 0;
        // The item's user. Another user may be at the computer when the item returns.
        std::string user = {};
    };

    static constexpr char linesKey[] = "UnreturnedChatLines";
    static constexpr char filesKey[] = "UnofferedFiles";
    static constexpr char downloadsKey[] = "UnsavedFiles";
    static constexpr char fileWishesKey[] = "FileWishes";

    // The store must outlive this object. It keeps the items under the key.
    UnreturnedItems(ISafeStore& store, std::string key);

    void add(Item item);
    // The servers have sent the whole history of the chat.
    void onChatKnown();
    // Call it once for each new item in the chat. Returns the user of the item that has returned, or an empty
    // text.
    std::string onReturned(const std::string& name, const std::string& idInChat);
    void remove(const std::string& id);
    // Stores the items from now on, since the process may end at any time.
    void keep();

    const std::vector<Item>& all() const { return _items; }
    // Null when there is none.
    const Item* find(const std::string& id) const;

private:
    void erase(std::vector<Item>::iterator item);

    ISafeStore& _store;
    const std::string _key;
    std::vector<Item> _items;
    std::map<std::string, std::vector<std::string>> _inChat;
    bool _areKept = false;
};

} // namespace common
