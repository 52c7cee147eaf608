/*
 * Checks how a named mutex behaves between real processes. A holder forks a child that works with
 * the mutex, and its constructor returns only when the child reports that this work has been done,
 * so the test then meets a mutex that another process has open. SIGKILL gives the child no chance
 * to release or close anything, which is how the tests reach abandoned mutexes.
 */
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <functional>
#include <random>
#include <thread>

#include <catch2/catch.hpp>

#include "support/TestMachine.h"
#include "windows.h"

namespace {

// A process that runs a function, and keeps its handles until it is killed.
class Holder {
public:
    explicit Holder(const std::function<void()>& work) {
        int ready[2];
        REQUIRE(pipe(ready) == 0);
        _id = fork();
        if (_id == 0) {
            work();
            // The byte tells the parent that the work is done. The child must then stay in this
            // branch, or it would run the rest of the test a second time.
            [[maybe_unused]] const auto written = write(ready[1], "", 1);
            while (true) pause();
        }
        char byte;
        REQUIRE(read(ready[0], &byte, 1) == 1);
        close(ready[0]);
        close(ready[1]);
    }
    ~Holder() { kill(); }

    void kill() {
        // An id of 0 would send the signal to the test's own process group.
        if (_id <= 0) return;
        ::kill(_id, SIGKILL);
        waitpid(_id, nullptr, 0);
        // Makes the later call from the destructor do nothing. The system may give the old id to
        // another process after waitpid.
        _id = 0;
    }

private:
    pid_t _id;
};

// The slash cannot be part of a file name on Linux.
constexpr auto name = "Global\\the name, with/odd:characters";

} // namespace

TEST_CASE("A mutex exists while a process has it open, and is free when its owner dies") {
    const TestMachine machine;
    CHECK_FALSE(OpenMutexA(SYNCHRONIZE, FALSE, name));
    CHECK(GetLastError() == ERROR_FILE_NOT_FOUND);

    Holder other([] { CreateMutexA(nullptr, TRUE, name); });
    // Asks for ownership, but gets only a handle, since the child owns the mutex.
    const HANDLE mutex = CreateMutexA(nullptr, TRUE, name);
    CHECK(GetLastError() == ERROR_ALREADY_EXISTS);
    REQUIRE(mutex);
    CHECK(WaitForSingleObject(mutex, 20) == WAIT_TIMEOUT);
    CHECK_FALSE(ReleaseMutex(mutex));

    other.kill();
    CHECK(WaitForSingleObject(mutex, 10000) == WAIT_ABANDONED);
    // The owner may take the mutex again without waiting. It now holds it twice, so two releases
    // succeed and the third fails.
    CHECK(WaitForSingleObject(mutex, 0) == WAIT_OBJECT_0);
    CHECK(ReleaseMutex(mutex));
    CHECK(ReleaseMutex(mutex));
    CHECK_FALSE(ReleaseMutex(mutex));
    // A thread that ends as the owner abandons the mutex too, although its process lives on.
    std::thread([&] { CHECK(WaitForSingleObject(mutex, 0) == WAIT_OBJECT_0); }).join();
    CHECK(WaitForSingleObject(mutex, 0) == WAIT_ABANDONED);
    CHECK(ReleaseMutex(mutex));
    CHECK(CloseHandle(mutex));
    CHECK_FALSE(OpenMutexA(SYNCHRONIZE, FALSE, name));

    // After the end of a process, its mutex has no owner.
    Holder([] { CreateMutexA(nullptr, TRUE, name); }).kill();
    CHECK_FALSE(OpenMutexA(SYNCHRONIZE, FALSE, name));
    CHECK(CreateMutexA(nullptr, TRUE, name));
    CHECK(GetLastError() == ERROR_SUCCESS);
}

TEST_CASE("A mutex for the system account refuses others, and yet they see that it exists") {
    const TestMachine machine;
    SECURITY_DESCRIPTOR descriptor{};
    SID system{};
    DWORD size = sizeof(system);
    REQUIRE(CreateWellKnownSid(WinLocalSystemSid, nullptr, &system, &size));
    REQUIRE(AddAccessAllowedAce(&descriptor.Dacl, ACL_REVISION, MUTEX_ALL_ACCESS, &system));
    SECURITY_ATTRIBUTES attributes{sizeof(attributes), &descriptor, FALSE};
    const HANDLE mutex = CreateMutexA(&attributes, FALSE, name);
    REQUIRE(mutex);

    CHECK_FALSE(OpenMutexA(SYNCHRONIZE, FALSE, name));
    CHECK(GetLastError() == ERROR_ACCESS_DENIED);
    CHECK_FALSE(CreateMutexA(nullptr, TRUE, name));
    CHECK(GetLastError() == ERROR_ACCESS_DENIED);
    CloseHandle(mutex);
}

TEST_CASE("A process that is killed at any moment blocks no other") {
    const TestMachine machine;
    std::minstd_rand random(20);
    for (int round = 0; round < 100; ++round) {
        // The work must return for the constructor to go on, so the endless loop runs in a
        // detached thread.
        Holder busy([] {
            // Uses the mutex until the process is killed.
            std::thread([] {
                while (true) {
                    const HANDLE mutex = CreateMutexA(nullptr, TRUE, name);
                    WaitForSingleObject(mutex, INFINITE);
                    ReleaseMutex(mutex);
                    CloseHandle(mutex);
                }
            }).detach();
        });
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 3000));
        busy.kill();

        const HANDLE mutex = CreateMutexA(nullptr, TRUE, name);
        REQUIRE(mutex);
        REQUIRE(GetLastError() == ERROR_SUCCESS);
        REQUIRE(WaitForSingleObject(mutex, 0) == WAIT_OBJECT_0);
        // Closes the only handle, so that the mutex is gone before the next round expects to
        // create it.
        CloseHandle(mutex);
    }
}
