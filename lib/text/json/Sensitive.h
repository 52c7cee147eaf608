#pragma once

namespace interprocess::ipcmessages {

// Text that must not appear in a log. Its JSON form, {"sensitive":"..."}, is what the logger's masking looks
// for.
template <typename Text>
struct Sensitive {
    Text value;
};

template <typename Text>
bool operator==(const Sensitive<Text>& left, const Sensitive<Text>& right) {
    return left.value == right.value;
}

} // namespace interprocess::ipcmessages
