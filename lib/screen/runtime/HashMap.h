#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "screen/runtime/Array.h"

// A hash map. Keys need == and a hash. Memory for the nodes comes in blocks, each twice as large as the last
// one, and is used again.
template <typename Key, typename Value, typename Hash = std::hash<Key>>
class CQDMHashMap {
public:
    struct Node {
        Key key;
        Value value;
        Node* next;
    };

    explicit CQDMHashMap(std::size_t bucketCount = 101)
        : _buckets(bucketCount), _nextBlock(bucketCount / 4 + 1) {}
    CQDMHashMap(const CQDMHashMap&) = delete;
    CQDMHashMap& operator=(const CQDMHashMap&) = delete;

    Value* Find(const Key& key) {
        Node* const node = *placeOf(key);
        return node ? &node->value : nullptr;
    }
    Value& operator[](const Key& key) {
        Node** const place = placeOf(key);
        if (!*place) {
            if (!_free) growPool();
            Node* const node = _free;
            _free = node->next;
            *node = {key, Value(), nullptr};
            *place = node;
            ++_count;
        }
        return (*place)->value;
    }
    bool Remove(const Key& key) {
        Node** const place = placeOf(key);
        Node* const node = *place;
        if (!node) return false;
        *place = node->next;
        *node = {Key(), Value(), _free};
        _free = node;
        --_count;
        return true;
    }

    std::size_t GetCount() const { return _count; }

    // Visits bucket by bucket, and each bucket in the order of insertion.
    template <typename Visitor>
    void ForEach(const Visitor& visit) {
        for (Node* node : _buckets) {
            for (; node; node = node->next) visit(node->key, node->value);
        }
    }

private:
    // The pointer to the key's node, or the place where it will be added.
    Node** placeOf(const Key& key) {
        Node** place = &_buckets[Hash()(key) % _buckets.size()];
        while (*place && !((*place)->key == key)) place = &(*place)->next;
        return place;
    }

    void growPool() {
        auto& block = _blocks.emplace_back(new Node[_nextBlock]());
        for (std::size_t i = 0; i < _nextBlock; ++i) {
            block[i].next = _free;
            _free = &block[i];
        }
        _nextBlock *= 2;
    }

    std::vector<Node*> _buckets;
    std::vector<std::unique_ptr<Node[]>> _blocks;
    std::size_t _nextBlock;
    Node* _free = nullptr;
    std::size_t _count = 0;
};
