#include "screen/text/String.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <new>
#include <string>

#include "screen/runtime/Capacity.h"
#include "screen/text/Format.h"
#include "screen/text/TextBuffer.h"

template <typename Char>
bool CQDMBasicString<Char>::isOwn() const {
    if (!_buffer || _buffer.use_count() != 1) return false;
    // Pairs with the release by the other owners: all of them have finished reading.
    std::atomic_thread_fence(std::memory_order_acquire);
    return true;
}

template <typename Char>
Char* CQDMBasicString<Char>::makeRoom(std::size_t size) {
    const auto old = GetView();
    size = std::max(size, old.size() + 1);
    const bool isOwn = this->isOwn();
    if (isOwn && size <= _buffer->capacity) return _buffer->text.get();

    const auto capacity = isOwn     ? qdm::grownCapacity(_buffer->capacity, size)
                          : _buffer ? qdm::copyCapacity(size)
                                    : qdm::newCapacity(size - 1);
    std::unique_ptr<Char[]> text(new (std::nothrow) Char[capacity]);
    if (!text) {
        _buffer = nullptr;
        return nullptr;
    }
    text[old.copy(text.get(), old.size())] = Char();
    _buffer = std::make_shared<Buffer>(Buffer{capacity, old.size(), std::move(text)});
    return _buffer->text.get();
}

template <typename Char>
void CQDMBasicString<Char>::setLength(std::size_t length) {
    _buffer->length = length;
    _buffer->text[length] = Char();
}

template <typename Char>
const Char* CQDMBasicString<Char>::GetText() const {
    static constexpr Char nothing[1]{};
    return _buffer ? _buffer->text.get() : nothing;
}

template <typename Char>
void CQDMBasicString<Char>::BufShare(const CQDMBasicString& other) {
    if (isOwn() && other.GetLength() < _buffer->capacity) {
        BufAssign(other.GetView());
    } else {
        _buffer = other._buffer;
    }
}

template <typename Char>
void CQDMBasicString<Char>::BufAssign(View text) {
    if (isOwn() && text.size() < _buffer->capacity) {
        std::char_traits<Char>::move(_buffer->text.get(), text.data(), text.size());
        setLength(text.size());
        return;
    }
    // The new text may be a part of the old buffer, so keep that until the end.
    const auto former = std::move(_buffer);
    _buffer = nullptr;
    BufAppend(text);
}

template <typename Char>
void CQDMBasicString<Char>::BufAppend(View text) {
    if (text.empty()) return;
    const auto old = GetView();
    const std::less_equal<const Char*> isBefore;
    const bool isInside =
        isBefore(old.data(), text.data()) && !isBefore(old.data() + old.size(), text.data());
    const auto offset = isInside ? text.data() - old.data() : 0;
    const auto length = old.size();
    Char* const room = makeRoom(length + text.size() + 1);
    if (!room) return;
    std::char_traits<Char>::copy(room + length, isInside ? room + offset : text.data(), text.size());
    setLength(length + text.size());
}

template <typename Char>
void CQDMBasicString<Char>::Insert(std::size_t position, View text) {
    const auto old = GetView();
    if (position > old.size()) position = 0;
    CQDMBasicString whole(old.substr(0, position));
    whole.BufAppend(text);
    whole.BufAppend(old.substr(position));
    *this = std::move(whole);
}

template <typename Char>
void CQDMBasicString<Char>::Delete(std::size_t start, std::size_t count) {
    const auto length = GetLength();
    if (start >= length) return;
    count = std::min(count, length - start);
    Char* const text = makeRoom(length + 1);
    if (!text) return;
    std::char_traits<Char>::move(text + start, text + start + count, length - start - count);
    setLength(length - count);
}

template <typename Char>
void CQDMBasicString<Char>::Truncate(std::size_t length) {
    if (length < GetLength()) Delete(length);
}

template <typename Char>
CQDMBasicString<Char> CQDMBasicString<Char>::Mid(std::size_t start, std::size_t count) const {
    const auto text = GetView();
    return start < text.size() ? CQDMBasicString(text.substr(start, count)) : CQDMBasicString();
}

template <typename Char>
Char* CQDMBasicString<Char>::GetBuffer(std::size_t size) {
    return makeRoom(size + 1);
}

template <typename Char>
void CQDMBasicString<Char>::ReleaseBuffer(std::size_t length) {
    if (!_buffer) return;
    const auto longest = _buffer->capacity - 1;
    const auto* const text = _buffer->text.get();
    if (length == View::npos)
        length = static_cast<std::size_t>(std::find(text, text + longest, Char()) - text);
    setLength(std::min(length, longest));
}

template <typename Char>
void CQDMBasicString<Char>::Format(const Char* format, ...) {
    // An argument may be this text itself.
    CQDMBasicString result;
    std::va_list arguments;
    va_start(arguments, format);
    result.AppendFormatV(format, arguments);
    va_end(arguments);
    BufShare(result);
}

template <typename Char>
void CQDMBasicString<Char>::AppendFormat(const Char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    AppendFormatV(format, arguments);
    va_end(arguments);
}

template <typename Char>
void CQDMBasicString<Char>::AppendFormatV(const Char* format, std::va_list arguments) {
    Write(GetLength(),
          [&](Char* room, std::size_t capacity) { return QDMFormatV(room, capacity, format, arguments); });
}

template class CQDMBasicString<wchar_t>;
template class CQDMBasicString<char>;

void QDMReplace(CQDMStringA& text, std::string_view pattern, std::string_view replacement) {
    if (text.GetView().find(pattern) == std::string_view::npos) return;
    CQDMStringA result;
    result.Write(0, [&](char* room, std::size_t capacity) {
        return QDMReplaceAll(room, capacity, text.GetView(), pattern, replacement);
    });
    text = std::move(result);
}

void QDMAssign(CQDMStringA& target, std::wstring_view text) {
    target.Write(0, [&](char* room, std::size_t capacity) { return QDMToUtf8(room, capacity, text); });
}

void QDMAssign(CQDMString& target, std::string_view utf8) {
    target.Write(0, [&](wchar_t* room, std::size_t capacity) { return QDMFromUtf8(room, capacity, utf8); });
}
