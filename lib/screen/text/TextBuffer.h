#pragma once

#include <cstddef>
#include <string_view>

// Writes text into a buffer of fixed size. It writes as much as fits, adds a final zero, and counts the whole
// text. Without a buffer it only counts.
template <typename Char>
class QDMTextBuffer {
public:
    QDMTextBuffer(Char* room, std::size_t capacity) : _room(room), _capacity(room ? capacity : 0) {}

    void Put(Char character) {
        if (_length + 1 < _capacity) _room[_length] = character;
        ++_length;
    }
    void Put(std::basic_string_view<Char> text) {
        for (const Char character : text) Put(character);
    }
    void Fill(std::ptrdiff_t count, Char character) {
        for (; count > 0; --count) Put(character);
    }

    std::size_t GetLength() const { return _length; }
    // The length when the whole text fits, else the capacity that it needs.
    std::size_t Finish() {
        const bool isComplete = _length < _capacity;
        if (_capacity > 0) _room[isComplete ? _length : _capacity - 1] = Char();
        return isComplete ? _length : _length + 1;
    }

private:
    Char* const _room;
    const std::size_t _capacity;
    std::size_t _length = 0;
};

// The library's texts are UTF-8, or wide texts with one character for each code point. A surrogate pair
// counts as one. Unreadable parts become a question mark.
std::size_t QDMToUtf8(char* room, std::size_t capacity, std::wstring_view text);
std::size_t QDMFromUtf8(wchar_t* room, std::size_t capacity, std::string_view text);

// Replaces every occurrence of the pattern.
std::size_t QDMReplaceAll(char* room, std::size_t capacity, std::string_view text, std::string_view pattern,
                          std::string_view replacement);

// For names in Windows, which ignores upper and lower case.
bool QDMEqualsIgnoringCase(std::wstring_view a, std::wstring_view b);
