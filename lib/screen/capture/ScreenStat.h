#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <map>
#include <string>

class IQDMScreenStat {
public:
    // Forgets what was counted so far.
    virtual void Enable() = 0;
    virtual void Disable() = 0;
    // Every counter by its name.
    virtual std::map<std::wstring, std::uint64_t> GetAndReset() = 0;

protected:
    ~IQDMScreenStat() = default;
};

// What it costs to get the pictures. May be used on any thread.
class CQDMScreenStat final : public IQDMScreenStat {
public:
    // As they are read out.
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

    // Counts whether enabled or not.
    void Add(Counter counter, std::uint64_t amount) { _counters[counter] += amount; }
    bool IsEnabled() const { return _isEnabled; }

private:
    std::array<std::atomic<std::uint64_t>, CounterCount> _counters{};
    std::atomic<bool> _isEnabled = false;
};

// Adds the microseconds that it lives, if the statistics are enabled at both ends.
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
