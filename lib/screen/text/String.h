#pragma once

#include <cstdarg>
#include <memory>
#include <string_view>

// A text whose copies share one buffer until one of them is changed. It becomes empty when there is not
// enough memory.
template <typename Char>
class CQDMBasicString {
public:
    using View = std::basic_string_view<Char>;

    CQDMBasicString() = default;
    explicit CQDMBasicString(View text) { BufAssign(text); }

    bool IsEmpty() const { return GetLength() == 0; }
    std::size_t GetLength() const { return _buffer ? _buffer->length : 0; }
    std::size_t GetCapacity() const { return _buffer ? _buffer->capacity : 0; }
    View GetView() const { return _buffer ? View(_buffer->text.get(), _buffer->length) : View(); }
    const Char* GetText() const;

    // Copies the other text if this buffer has room for it. Otherwise shares the buffer.
    void BufShare(const CQDMBasicString& other);
    // The text may be a part of this one.
    void BufAssign(View text);
    void BufAppend(View text);
    // Inserts at the beginning when the position does not exist.
    void Insert(std::size_t position, View text);
    void Delete(std::size_t start, std::size_t count = View::npos);
    void Truncate(std::size_t length);
    CQDMBasicString Left(std::size_t count) const { return Mid(0, count); }
    CQDMBasicString Mid(std::size_t start, std::size_t count = View::npos) const;

    // Returns a buffer for so many characters, or null without memory. Set the length after writing.
    Char* GetBuffer(std::size_t size);
    void ReleaseBuffer(std::size_t length = View::npos);

    // For the format, see QDMFormat.
    void Format(const Char* format, ...);
    void AppendFormat(const Char* format, ...);
    void AppendFormatV(const Char* format, std::va_list arguments);

    // Lets a function write after the first characters. When the buffer is too small, it is called again with
    // a larger one. The function gets buffer and capacity, and returns the result of QDMTextBuffer::Finish.
    template <typename Writer>
    void Write(std::size_t start, const Writer& write) {
        const bool isOwn = this->isOwn();
        const std::size_t room = isOwn ? _buffer->capacity - start : 0;
        std::size_t length = write(isOwn ? _buffer->text.get() + start : nullptr, room);
        if (length >= room) {
            Char* const text = makeRoom(start + length);
            if (!text) return;
            length = write(text + start, _buffer->capacity - start);
        }
        _buffer->length = start + length;
    }

private:
    // Includes the final zero.
    struct Buffer {
        std::size_t capacity;
        std::size_t length;
        std::unique_ptr<Char[]> text;
    };

    bool isOwn() const;
    // Makes a buffer of its own for so many characters and the final zero. Keeps the text.
    Char* makeRoom(std::size_t size);
    void setLength(std::size_t length);

    std::shared_ptr<Buffer> _buffer;
};

using CQDMString = CQDMBasicString<wchar_t>;
using CQDMStringA = CQDMBasicString<char>;

extern template class CQDMBasicString<wchar_t>;
extern template class CQDMBasicString<char>;

void QDMReplace(CQDMStringA& text, std::string_view pattern, std::string_view replacement);
void QDMAssign(CQDMStringA& target, std::wstring_view text);
void QDMAssign(CQDMString& target, std::string_view utf8);
