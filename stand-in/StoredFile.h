#pragma once

#include <unistd.h>

#include <cstdio>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

// A file of any size on the disk. It has no name and is deleted with this object.
class StoredFile {
public:
    StoredFile() : _file(std::tmpfile(), &std::fclose) {
        if (!_file) throw std::runtime_error("there is no place for a file");
    }

    void append(std::string_view bytes) {
        while (!bytes.empty()) {
            const auto written =
                ::pwrite(descriptor(), bytes.data(), bytes.size(), static_cast<off_t>(_size));
            if (written <= 0) throw std::runtime_error("the disk takes no more");
            bytes.remove_prefix(static_cast<std::size_t>(written));
            _size += static_cast<std::uint64_t>(written);
        }
    }
    // Returns the bytes at the offset, as many as fit into the buffer.
    std::string_view read(std::uint64_t offset, std::string& room) const {
        const auto size = ::pread(descriptor(), room.data(), room.size(), static_cast<off_t>(offset));
        return {room.data(), static_cast<std::size_t>(std::max<ssize_t>(size, 0))};
    }
    std::uint64_t size() const { return _size; }

private:
    int descriptor() const { return fileno(_file.get()); }

    std::unique_ptr<std::FILE, int (*)(std::FILE*)> _file;
    std::uint64_t _size = 0;
};
