#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <map>
#include <string>

class IQDMScreenStat {
public:
    // Sets all counters to 0.
    virtual void Enable() = 0;
    virtual void Disable() = 0;
    // All counters by their names.
    virtual std::map<std::wstring, std::uint64_t> GetAndReset() = 0;

protected:
    ~IQDMScreenStat() = default;
};

// Counts what the pictures cost. Can be used on any thread.
class CQDMScreenStat final : public IQDMScreenStat {
public:
    // In the order in which they are listed.
    enum Counter {
        TotalNumberOfPixelsGrabbed,
        TotalNumberOfGrabs,
        TotalDurationOfGrabs,
        TotalNumberOfUnsuccessfulGrabs,
        NumberOfPixelsInRawUpdates,
        NumberOfRawUpdates,
        NumberOfPixelsGrabbedForDiffpicker,
        NumberOfGrabsForDiffpicker,
        DurationOfGrabsForDiffpicker,
        NumberOfUnsuccessfulGrabsForDiffpicker,
        NumberOfPixelsDiffPickerFound,
        DurationOfDiffpickerOperation,
        NumberOfDiffpickerInvocation,
        NumberOfNoDiffDiffpickerInvocation,
        CounterCount,
    };

    // IQDMScreenStat
    void Enable() override;
    void Disable() override { _isEnabled = false; }
    std::map<std::wstring, std::uint64_t> GetAndReset() override;

    // Counts also while the statistics are disabled.
    void Add(Counter counter, std::uint64_t amount) { _counters[counter] += amount; }
    bool IsEnabled() const { return _isEnabled; }

private:
    std::array<std::atomic<std::uint64_t>, CounterCount> _counters{};
    std::atomic<bool> _isEnabled = false;
};

// Adds its lifetime in microseconds to a counter, if the statistics are enabled at its beginning and its end.
class CQDMStatTimer {
public:
    CQDMStatTimer(CQDMScreenStat& statistics, CQDMScreenStat::Counter counter)
        : _statistics(statistics), _counter(counter), _isStarted(statistics.IsEnabled()) {}
    ~CQDMStatTimer();
    CQDMStatTimer(const CQDMStatTimer&) = delete;
    CQDMStatTimer& operator=(const CQDMStatTimer&) = delete;

private:
    CQDMScreenStat& _statistics;
    const CQDMScreenStat::Counter _counter;
    const bool _isStarted;
    const std::chrono::steady_clock::time_point _start = std::chrono::steady_clock::now();
};
