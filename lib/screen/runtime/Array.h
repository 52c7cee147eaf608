#pragma once

#include <algorithm>
#include <memory>
#include <new>

#include "screen/runtime/Capacity.h"

// A list that grows like the library's texts. Without enough memory it stays unchanged.
template <typename Element>
class CQDMArray {
public:
    CQDMArray() = default;
    CQDMArray(CQDMArray&& other) noexcept { swap(other); }
    CQDMArray& operator=(CQDMArray&& other) noexcept {
        CQDMArray(std::move(other)).swap(*this);
        return *this;
    }

    bool Reserve(std::size_t count) {
        if (count <= _capacity) return true;
        const auto capacity = _elements ? qdm::grownCapacity(_capacity, count) : qdm::newCapacity(count);
        std::unique_ptr<Element[]> elements(new (std::nothrow) Element[capacity]);
        if (!elements) return false;
        std::move(begin(), end(), elements.get());
        _elements = std::move(elements);
        _capacity = capacity;
        return true;
    }
    bool Add(Element element) {
        if (!Reserve(_count + 1)) return false;
        _elements[_count++] = std::move(element);
        return true;
    }
    // Does nothing unless the whole range exists.
    void RemoveRange(std::size_t first, std::size_t last) {
        if (first >= last || last > _count) return;
        std::move(begin() + last, end(), begin() + first);
        _count -= last - first;
        // Frees the contents of the removed elements at once.
        std::fill_n(end(), last - first, Element());
    }

    std::size_t GetCount() const { return _count; }
    std::size_t GetCapacity() const { return _capacity; }
    Element& operator[](std::size_t index) { return _elements[index]; }
    const Element& operator[](std::size_t index) const { return _elements[index]; }
    Element* begin() { return _elements.get(); }
    Element* end() { return _elements.get() + _count; }
    const Element* begin() const { return _elements.get(); }
    const Element* end() const { return _elements.get() + _count; }

private:
    void swap(CQDMArray& other) {
        std::swap(_elements, other._elements);
        std::swap(_count, other._count);
        std::swap(_capacity, other._capacity);
    }

    std::unique_ptr<Element[]> _elements;
    std::size_t _count = 0;
    std::size_t _capacity = 0;
};
