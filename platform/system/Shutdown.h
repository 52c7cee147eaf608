#pragma once

namespace platform {

// While this exists, the machine goes down: no service starts, and none comes back. It ends with its process.
class Shutdown {
public:
    Shutdown();
    ~Shutdown();
    Shutdown(const Shutdown&) = delete;
    Shutdown& operator=(const Shutdown&) = delete;

    // False when another process takes the machine down already.
    bool isOurs() const { return _isOurs; }

    static bool isUnderWay();

private:
    const bool _isOurs;
};

} // namespace platform
