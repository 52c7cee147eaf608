#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>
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

    // The bytes between the old end and the new end are undefined.
    void resize(std::size_t size) {
        // At least doubled, so that a buffer filled piece by piece is not copied for each piece.
        if (size > _capacity) reserve(_size + std::max(size, _size));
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
    T& operator[](std::size_t index) { return _storage.get()[index]; }
    const T& operator[](std::size_t index) const { return _storage.get()[index]; }

private:
    struct Free {
        void operator()(T* memory) const { std::free(memory); }
    };

    // realloc can move a large block without copying it, so the memory is never needed twice.
    void reserve(std::size_t capacity) {
        const auto grown = static_cast<T*>(std::realloc(_storage.get(), capacity));
        if (!grown) throw std::bad_alloc();
        static_cast<void>(_storage.release());
        _storage.reset(grown);
        _capacity = capacity;
    }
    void assign(const T* first, const T* last) {
        const auto size = static_cast<std::size_t>(last - first);
        if (size == 0) return;
        reserve(size);
        std::copy(first, last, data());
        _size = size;
    }
    void swap(NonInitializingBuffer& other) noexcept {
        std::swap(_storage, other._storage);
        std::swap(_size, other._size);
        std::swap(_capacity, other._capacity);
    }

    std::unique_ptr<T, Free> _storage;
    std::size_t _size = 0;
    std::size_t _capacity = 0;
};

} // namespace core
