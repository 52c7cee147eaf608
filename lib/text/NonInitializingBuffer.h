#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <utility>

namespace core {

// A byte buffer that grows without clearing the new memory, for data that is overwritten at once.
template <typename T>
class NonInitializingBuffer {
    static_assert(sizeof(T) == 1, "for bytes only");

public:
    NonInitializingBuffer() = default;
    NonInitializingBuffer(const T* first, const T* last) { assign(first, last); }
    NonInitializingBuffer(const NonInitializingBuffer& other) { assign(other.begin(), other.end()); }
    NonInitializingBuffer(NonInitializingBuffer&& other) noexcept { swap(other); }
    NonInitializingBuffer& operator=(NonInitializingBuffer other) noexcept {
        swap(other);
        return *this;
    }

    // What lies between the old end and the new one is undefined.
    void resize(std::size_t size) {
        if (size > _capacity) {
            // At least doubled, so that a buffer filled piece by piece is not copied for each piece.
            const std::size_t capacity = _size + std::max(size, _size);
            std::unique_ptr<T[]> storage(new T[capacity]);
            std::copy(begin(), end(), storage.get());
            _storage = std::move(storage);
            _capacity = capacity;
        }
        _size = size;
    }

    T* data() { return _storage.get(); }
    const T* data() const { return _storage.get(); }
    T* begin() { return data(); }
    const T* begin() const { return data(); }
    T* end() { return data() + _size; }
    const T* end() const { return data() + _size; }
    std::size_t size() const { return _size; }
    std::size_t capacity() const { return _capacity; }
    bool empty() const { return _size == 0; }
    T& operator[](std::size_t index) { return _storage[index]; }
    const T& operator[](std::size_t index) const { return _storage[index]; }

private:
    void assign(const T* first, const T* last) {
        _size = _capacity = static_cast<std::size_t>(last - first);
        if (_size == 0) return;
        _storage.reset(new T[_size]);
        std::copy(first, last, _storage.get());
    }
    void swap(NonInitializingBuffer& other) noexcept {
        std::swap(_storage, other._storage);
        std::swap(_size, other._size);
        std::swap(_capacity, other._capacity);
    }

    std::unique_ptr<T[]> _storage;
    std::size_t _size = 0;
    std::size_t _capacity = 0;
};

} // namespace core
