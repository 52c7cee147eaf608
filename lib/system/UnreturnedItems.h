#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "system/ISafeStore.h"

namespace common {

// What the customer has said or offered, until it comes back in the chat. There it bears the same name and an
// id that the service gives it, so of two equal lines each return takes one along. What is kept outlives the
// process, protected: people write about themselves.
class UnreturnedItems {
public:
    struct Item {
        std::string id;
        // As the chat shows it.
        std::string name = {};
        // The chat was known when it was added. Only then can it return: an older one may bear its name.
        bool isAfterChat = false;
        // Of a file.
        std::string path = {};
        // What had the same name in the chat then. The next process gets that once more.
        std::vector<std::string> earlier = {};
        // Of a file, too; and when the one at its path that it may replace was last changed.
        std::int64_t size = 0;
        std::int64_t replacedTime = 0;
        // Whose it is, where others may be there when it returns.
        std::string user = {};
    };

    static constexpr char linesKey[] = "UnreturnedChatLines";
    static constexpr char filesKey[] = "UnofferedFiles";
    static constexpr char downloadsKey[] = "UnsavedFiles";
    static constexpr char fileWishesKey[] = "FileWishes";

    // The store must outlive the object, and has the items under the key.
    UnreturnedItems(ISafeStore& store, std::string key);

    void add(Item item);
    // All that has come back so far has been told.
    void onChatKnown();
    // Once for each that is new in the chat. Tells whose it was, if it was one of these.
    std::string onReturned(const std::string& name, const std::string& idInChat);
    void remove(const std::string& id);
    // From now on they may be lost with the process.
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
