#pragma once

namespace interprocess::ipcmessages {

// Text that must not appear in a log. The logger masks its JSON form, {"sensitive":"..."}.
template <typename Text>
struct Sensitive {
    Text value;
};

template <typename Text>
bool operator==(const Sensitive<Text>& left, const Sensitive<Text>& right) {
    return left.value == right.value;
}

} // namespace interprocess::ipcmessages
