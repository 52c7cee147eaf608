// The locks, events and other basic classes of the screen library.
#include <catch2/catch.hpp>
#include <fstream>
#include <future>

#include "screen/runtime/Event.h"
#include "screen/runtime/Files.h"
#include "screen/runtime/Guid.h"
#include "screen/runtime/ReaderWriterLock.h"
#include "screen/runtime/Thread.h"
#include "support/TestMachine.h"

TEST_CASE("Many threads can read or one can write, and waiting writers go first") {
    CQDMRWLock lock;
    constexpr DWORD one = 1, two = 2, three = 3;
    // A thread can lock it again, also in the other mode.
    CHECK(lock.AcquireShared(one, 0));
    CHECK(lock.AcquireExclusive(one, 0));
    CHECK(lock.AcquireShared(one, 0));
    CHECK_FALSE(lock.AcquireShared(two, 0));
    CHECK_FALSE(lock.AcquireExclusive(two, 1));
    lock.ReleaseExclusive(one);
    // Now the thread is only a reader.
    CHECK(lock.AcquireShared(two, 0));
    CHECK_FALSE(lock.AcquireExclusive(one, 1));
    CHECK_FALSE(lock.AcquireExclusive(three, 0));

    auto writer = std::async(std::launch::async, [&] { return lock.AcquireExclusive(three, INFINITE); });
    // While a writer waits, no new reader gets in, but a reader can lock it again.
    while (lock.AcquireShared(4, 0)) lock.ReleaseShared(4);
    CHECK(lock.AcquireShared(one, 0));
    for (int i = 0; i < 3; ++i) lock.ReleaseShared(one);
    lock.ReleaseShared(two);
    CHECK(writer.get());
    CHECK_FALSE(lock.AcquireShared(one, 1));
    lock.ReleaseExclusive(three);
    CHECK(lock.AcquireExclusive(one, 0));
}

TEST_CASE("The light lock separates writers and readers, and forgets writers that gave up") {
    CQDMLightRWLock lock;
    CHECK(lock.TryAcquireShared(0));
    CHECK(lock.TryAcquireShared(0));
    CHECK_FALSE(lock.AcquireExclusive(1));
    lock.ReleaseShared();
    CHECK(lock.TryAcquireShared(0));
    lock.ReleaseShared();
    lock.ReleaseShared();
    CHECK(lock.AcquireExclusive(0));
    CHECK_FALSE(lock.TryAcquireShared(1));
    CHECK_FALSE(lock.AcquireExclusive(1));
    lock.ReleaseExclusive();
    CHECK(lock.TryAcquireShared(0));
}

TEST_CASE("An event wakes the threads that wait for it") {
    CQDMEvent go(true), arrived(false), done(false);
    struct Events {
        CQDMEvent &go, &arrived;
    } events{go, arrived};
    CQDMThread thread(
        "Waiting",
        [](void* data) {
            auto& [begin, end] = *static_cast<Events*>(data);
            begin.Wait(INFINITE);
            end.Set();
        },
        &events);
    REQUIRE(thread.Start());
    CHECK(thread.Wait(0) == QDMTimeout);
    CHECK(arrived.Wait(1) == QDMTimeout);
    go.Set();
    CHECK(arrived.Wait(INFINITE) == QDMSuccess);
    // The event has woken up only one thread.
    CHECK(arrived.Wait(0) == QDMTimeout);
    CHECK(go.Wait(0) == QDMSuccess);
    go.Reset();
    CHECK(go.Wait(0) == QDMTimeout);
    CHECK(thread.Wait(INFINITE) == QDMSuccess);
}

TEST_CASE("Names from unique numbers") {
    CHECK(CQDMGuid().ToText() == "00000000-0000-0000-0000-000000000000");
    auto guid = CQDMGuid::Create();
    CHECK_FALSE(guid.IsNull());
    CHECK_FALSE(guid == CQDMGuid::Create());
    static_cast<GUID&>(guid) = {0x1234ABCD, 0x12, 0xAB, {1, 2, 3, 4, 5, 6, 7, 0xFF}};
    CHECK(guid.ToText() == "1234ABCD-0012-00AB-0102-0304050607FF");
}

TEST_CASE("Files are copied and deleted, and errors have the library's names") {
    const TestMachine machine;
    const auto source = machine.folder() / "source \u00FC", target = machine.folder() / "target";
    std::ofstream(source) << "new";
    std::ofstream(target) << "old";
    CHECK(QDMFileExists(source));
    CHECK_FALSE(QDMFileExists(""));
    CHECK(QDMCopyFile(source, target, false) == QDMAlreadyExists);
    CHECK(QDMCopyFile(source, target, true) == QDMSuccess);
    std::string text;
    std::getline(std::ifstream(target), text);
    CHECK(text == "new");
    CHECK(QDMCopyFile("", target, true) == QDMInvalidParameter);
    CHECK(QDMDeleteFile(source) == QDMSuccess);
    CHECK(QDMDeleteFile(source) == QDMNotFound);
    CHECK(QDMCopyFile(source, target, true) == QDMNotFound);
}
