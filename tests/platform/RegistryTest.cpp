/*
 * Runs the Windows registry calls against a database that several processes share, and checks
 * texts, names, errors, rights, volatile keys and survival after a kill. Most cases act as the
 * system account, through a machine that takes on this identity for its whole life, while the case
 * about rights switches between users. The last case forks writers that store each number twice in
 * one transaction and report it through a pipe only afterwards. The test can therefore kill them
 * at any point and still know which numbers must be in the registry.
 */
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <catch2/catch.hpp>
#include <chrono>
#include <random>
#include <thread>
#include <utility>

#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/state/Registry.h"
#include "support/ActAs.h"
#include "support/TestMachine.h"
#include "windows.h"

namespace {

// The base class is built first and destroyed last, so the identity is taken on and given back
// while the machine exists.
struct AdministratorsMachine : TestMachine {
    const ActAs administrator{platform::systemIdentity()};
};

// Opens a key, creating it if it is missing, and closes it at the end of the scope. It cannot be
// copied, as two objects would close the same handle.
class Key {
public:
    explicit Key(const wchar_t* path, REGSAM access = KEY_ALL_ACCESS, HKEY root = HKEY_LOCAL_MACHINE) {
        REQUIRE(RegCreateKeyExW(root, path, 0, nullptr, REG_OPTION_NON_VOLATILE, access, nullptr, &_key,
                                nullptr) == ERROR_SUCCESS);
    }
    ~Key() { RegCloseKey(_key); }
    Key(const Key&) = delete;
    Key& operator=(const Key&) = delete;
    operator HKEY() const { return _key; }

private:
    HKEY _key = nullptr;
};

LSTATUS setText(HKEY key, const wchar_t* name, const std::wstring& text, DWORD type = REG_SZ) {
    // The size is in bytes and includes the closing null, so a text of 5 characters is stored as
    // 6.
    return RegSetValueExW(key, name, 0, type, reinterpret_cast<const BYTE*>(text.c_str()),
                          static_cast<DWORD>((text.size() + 1) * sizeof(wchar_t)));
}

LSTATUS setNumber(HKEY key, const wchar_t* name, DWORD number) {
    return RegSetValueExW(key, name, 0, REG_DWORD, reinterpret_cast<const BYTE*>(&number), sizeof(number));
}

// Returns 0 if the value cannot be read. Writers rely on this to begin with 1 under a new key.
DWORD number(HKEY key, const wchar_t* name) {
    DWORD number = 0;
    DWORD size = sizeof(number);
    RegQueryValueExW(key, name, nullptr, nullptr, reinterpret_cast<BYTE*>(&number), &size);
    return number;
}

// Tells only whether the key can be opened for reading, and keeps no handle.
LSTATUS open(HKEY root, const wchar_t* path) {
    HKEY key = nullptr;
    const auto result = RegOpenKeyExW(root, path, 0, KEY_READ, &key);
    if (result == ERROR_SUCCESS) RegCloseKey(key);
    return result;
}

// A process that writes growing numbers to the registry, each into two values.
struct Writer {
    pid_t process = 0;
    int pipe = -1;
    // The last number that the process has reported. The test also sets it to the stored number
    // before a restart.
    DWORD told = 0;

    Writer() = default;
    Writer(const Writer&) = delete;
    Writer& operator=(const Writer&) = delete;
    // Matters when a failed REQUIRE leaves a test early. After kill() the id is 0 and nothing
    // happens here.
    ~Writer() {
        if (process > 0) ::kill(process, SIGKILL);
    }

    static std::wstring path(std::size_t index) { return L"SOFTWARE\\Writer" + std::to_wstring(index); }

    void start(std::size_t index) {
        int ends[2];
        REQUIRE(::pipe(ends) == 0);
        process = fork();
        // The child ends here with the code of the step that failed, and never returns to the
        // test.
        if (process == 0) _exit(count(path(index), ends[1]));
        // Must happen before the next fork, so that no other writer inherits this end. Otherwise
        // the loop in kill() would not reach the end of the pipe when this process dies.
        close(ends[1]);
        pipe = ends[0];
    }

    // Reads the pipe only after the process is gone, so the loop finds all its reports and stops
    // at the last one.
    void kill() {
        REQUIRE(::kill(process, SIGKILL) == 0);
        int status = 0;
        waitpid(std::exchange(process, 0), &status, 0);
        // Fails if the writer had already ended by itself, which it does only after an error.
        REQUIRE(WIFSIGNALED(status));
        while (read(pipe, &told, sizeof(told)) == sizeof(told)) continue;
        close(pipe);
    }

private:
    static int count(const std::wstring& path, int pipe) {
        HKEY key = nullptr;
        if (RegCreateKeyExW(HKEY_LOCAL_MACHINE, path.c_str(), 0, nullptr, 0, KEY_ALL_ACCESS, nullptr, &key,
                            nullptr)) {
            return 1;
        }
        // Goes on from the stored number, so a writer started again under the same key continues
        // the count.
        for (DWORD next = number(key, L"Count") + 1;; ++next) {
            // Joins both writes, so that a kill between them cannot leave the two values
            // different.
            platform::database::Transaction transaction;
            if (setNumber(key, L"Count", next) != ERROR_SUCCESS) return 2;
            if (setNumber(key, L"Again", next) != ERROR_SUCCESS) return 3;
            transaction.commit();
            // Reports after the commit. A kill between the two leaves a stored number that is one
            // higher than the last report, but never a reported number that is not stored.
            if (write(pipe, &next, sizeof(next)) != sizeof(next)) return 4;
        }
    }
};

} // namespace

TEST_CASE("a text reads the same in wide and in narrow characters") {
    const AdministratorsMachine machine;
    const Key key(L"SOFTWARE\\Test");
    // The length is given because the text contains nulls. With the null that setText adds, 6
    // characters are stored.
    const std::wstring text(L"a\0\u00e9\U0001F600\0", 5);
    REQUIRE(setText(key, L"Texts", text, REG_MULTI_SZ) == ERROR_SUCCESS);

    DWORD type = 0;
    DWORD size = 0;
    REQUIRE(RegQueryValueExW(key, L"TEXTS", nullptr, &type, nullptr, &size) == ERROR_SUCCESS);
    CHECK(type == REG_MULTI_SZ);
    REQUIRE(size == 6 * sizeof(wchar_t));
    std::wstring wide(6, L'?');
    // One character too few. The call must fail, but still set the size that is needed, which the
    // next call then uses.
    size = 5 * sizeof(wchar_t);
    CHECK(RegQueryValueExW(key, L"Texts", nullptr, nullptr, reinterpret_cast<BYTE*>(wide.data()), &size) ==
          ERROR_MORE_DATA);
    REQUIRE(size == 6 * sizeof(wchar_t));
    CHECK(RegQueryValueExW(key, L"Texts", nullptr, nullptr, reinterpret_cast<BYTE*>(wide.data()), &size) ==
          ERROR_SUCCESS);
    CHECK(wide == text + L'\0');

    std::array<char, 32> narrow{};
    size = narrow.size();
    CHECK(RegQueryValueExA(key, "Texts", nullptr, nullptr, reinterpret_cast<BYTE*>(narrow.data()), &size) ==
          ERROR_SUCCESS);
    // In UTF-8 the characters take 1, 1, 2, 4, 1 and 1 bytes, together 10.
    CHECK(std::string(narrow.data(), size) == std::string("a\0\u00e9\U0001F600\0\0", 10));
}

TEST_CASE("names are found without regard to letter case and keep their own") {
    const AdministratorsMachine machine;
    const Key key(L"Software\\Gr\u00f6\u00dfe");
    CHECK(open(HKEY_LOCAL_MACHINE, L"SOFTWARE\\GR\u00d6\u00dfE") == ERROR_SUCCESS);
    CHECK(setNumber(key, L"Value", 1) == ERROR_SUCCESS);
    CHECK(setNumber(key, L"VALUE", 2) == ERROR_SUCCESS);

    wchar_t name[6];
    // The room is counted with the closing null, so 6 is just enough for "Value" and 5 below is
    // too small. The length that comes back is 5, without the null.
    DWORD length = 6;
    DWORD data = 0;
    DWORD size = sizeof(data);
    REQUIRE(RegEnumValueW(key, 0, name, &length, nullptr, nullptr, reinterpret_cast<BYTE*>(&data), &size) ==
            ERROR_SUCCESS);
    CHECK(std::wstring(name, length) == L"Value");
    // The second write went to the same value, which kept the spelling of the first.
    CHECK(data == 2);
    length = 6;
    CHECK(RegEnumValueW(key, 1, name, &length, nullptr, nullptr, nullptr, nullptr) == ERROR_NO_MORE_ITEMS);
    length = 5;
    CHECK(RegEnumValueW(key, 0, name, &length, nullptr, nullptr, nullptr, nullptr) == ERROR_MORE_DATA);
}

TEST_CASE("what is missing, forbidden or gone has its own error") {
    const AdministratorsMachine machine;
    CHECK(open(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Missing\\Deeper") == ERROR_FILE_NOT_FOUND);
    CHECK(open(reinterpret_cast<HKEY>(ULONG_PTR{12345}), L"SOFTWARE") == ERROR_INVALID_HANDLE);

    const Key readOnly(L"SOFTWARE\\Test", KEY_READ | KEY_WOW64_64KEY);
    CHECK(setNumber(readOnly, L"Value", 1) == ERROR_ACCESS_DENIED);
    // The value does not exist, but the missing right is reported first. Reading is allowed, so
    // the next line gets the other error.
    CHECK(RegDeleteValueW(readOnly, L"Value") == ERROR_ACCESS_DENIED);
    CHECK(RegQueryValueExW(readOnly, L"Value", nullptr, nullptr, nullptr, nullptr) == ERROR_FILE_NOT_FOUND);

    const Key child(L"SOFTWARE\\Test\\Child");
    // A key that still has a child cannot be deleted this way.
    CHECK(RegDeleteKeyW(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Test") == ERROR_ACCESS_DENIED);
    CHECK(RegDeleteKeyExA(HKEY_LOCAL_MACHINE, "SOFTWARE\\Test\\Child", KEY_WOW64_64KEY, 0) == ERROR_SUCCESS);
    CHECK(setNumber(child, L"Value", 1) == ERROR_KEY_DELETED);
    CHECK(RegQueryValueExW(child, L"Value", nullptr, nullptr, nullptr, nullptr) == ERROR_KEY_DELETED);
    // An old handle does not work for a new key with the same name.
    const Key again(L"SOFTWARE\\Test\\Child");
    CHECK(setNumber(again, L"Value", 1) == ERROR_SUCCESS);
    // The read fails and leaves 0. A 1 would mean that the old handle had reached the new key.
    CHECK(number(child, L"Value") == 0);
}

TEST_CASE("people change what is theirs in the registry, and administrators all of it") {
    const TestMachine machine;
    const auto mallory = platform::putAccount(L"Mallory", false).sid;
    const auto anna = platform::putAccount(L"Anna", true).sid;
    const auto annas = anna + L"\\Software";
    platform::registry::userKey(anna);
    {
        const ActAs system(platform::systemIdentity());
        setText(Key(L"SOFTWARE\\Agent"), L"Server", L"ours");
    }
    // Like open(), but with the access that the case asks for.
    const auto change = [&](HKEY root, const wchar_t* path, REGSAM access) {
        HKEY key = nullptr;
        const auto result = RegOpenKeyExW(root, path, 0, access, &key);
        if (result == ERROR_SUCCESS) RegCloseKey(key);
        return result;
    };
    // Only the last case may change the machine's keys: the account must have been created with
    // true, and the identity must have true as well. One of the two is not enough.
    const std::pair<platform::Identity, LSTATUS> cases[] = {{{mallory, 2, false}, ERROR_ACCESS_DENIED},
                                                            {{mallory, 2, true}, ERROR_ACCESS_DENIED},
                                                            {{anna, 2, false}, ERROR_ACCESS_DENIED},
                                                            {{anna, 2, true}, ERROR_SUCCESS}};
    for (const auto& [who, expected] : cases) {
        const ActAs user(who);
        HKEY key = nullptr;
        // Reading is allowed to each of these users.
        CHECK(open(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Agent") == ERROR_SUCCESS);
        CHECK(change(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Agent", KEY_SET_VALUE) == expected);
        CHECK(setNumber(HKEY_LOCAL_MACHINE, L"Value", 1) == expected);
        CHECK(RegCreateKeyExW(HKEY_LOCAL_MACHINE, L"SOFTWARE\\New", 0, nullptr, 0, KEY_READ, nullptr, &key,
                              nullptr) == expected);
        // Where creating the key was refused, there is nothing to delete, so the error is that it
        // is missing.
        CHECK(RegDeleteKeyW(HKEY_LOCAL_MACHINE, L"SOFTWARE\\New") ==
              (expected == ERROR_SUCCESS ? expected : ERROR_FILE_NOT_FOUND));
        // Anna may always write to her own key, even without the rights for the rest. Mallory is
        // refused in both of his cases.
        CHECK(change(HKEY_USERS, annas.c_str(), KEY_WRITE) == (who.sid == anna ? ERROR_SUCCESS : expected));
        REQUIRE(RegOpenCurrentUser(KEY_ALL_ACCESS, &key) == ERROR_SUCCESS);
        CHECK(setNumber(key, L"Value", 1) == ERROR_SUCCESS);
        RegCloseKey(key);
    }
    const ActAs user({mallory, 2, false});
    CHECK(RegDeleteKeyW(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Agent") == ERROR_ACCESS_DENIED);
    CHECK(RegDeleteTreeA(HKEY_LOCAL_MACHINE, "SOFTWARE") == ERROR_ACCESS_DENIED);
}

TEST_CASE("a tree goes with all below it") {
    const AdministratorsMachine machine;
    const Key company(L"SOFTWARE\\Company\\acme\\deeper");
    const Key parent(L"SOFTWARE\\Company", DELETE | KEY_ENUMERATE_SUB_KEYS | KEY_QUERY_VALUE);
    CHECK(RegDeleteTreeA(parent, "missing") == ERROR_FILE_NOT_FOUND);
    // The name is found in other letter case here too. The handle to the key one level deeper must
    // notice that its key is gone.
    CHECK(RegDeleteTreeA(parent, "ACME") == ERROR_SUCCESS);
    CHECK(setNumber(company, L"Value", 1) == ERROR_KEY_DELETED);
    wchar_t name[16];
    DWORD length = 16;
    CHECK(RegEnumKeyExW(parent, 0, name, &length, nullptr, nullptr, nullptr, nullptr) == ERROR_NO_MORE_ITEMS);
    // With no child left, the plain call works where it would have failed before.
    CHECK(RegDeleteKeyW(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Company") == ERROR_SUCCESS);
}

TEST_CASE("volatile keys last until the next restart") {
    const AdministratorsMachine machine;
    HKEY key = nullptr;
    REQUIRE(RegCreateKeyExW(HKEY_CURRENT_USER, L"Volatile", 0, nullptr, REG_OPTION_VOLATILE, KEY_ALL_ACCESS,
                            nullptr, &key, nullptr) == ERROR_SUCCESS);
    HKEY child = nullptr;
    // A lasting key below a volatile one would lose its parent at the restart, so it is refused.
    CHECK(RegCreateKeyExW(key, L"Lasting", 0, nullptr, REG_OPTION_NON_VOLATILE, KEY_READ, nullptr, &child,
                          nullptr) == ERROR_CHILD_MUST_BE_VOLATILE);
    RegCloseKey(key);
    platform::registry::deleteVolatileKeys();
    CHECK(open(HKEY_CURRENT_USER, L"Volatile") == ERROR_FILE_NOT_FOUND);
    // An empty path opens the root itself, which must outlive the keys below it.
    CHECK(open(HKEY_CURRENT_USER, L"") == ERROR_SUCCESS);

    // Keys that each user has are never volatile.
    REQUIRE(RegCreateKeyExW(HKEY_CURRENT_USER, L"Software\\Microsoft\\Browser", 0, nullptr,
                            REG_OPTION_VOLATILE, KEY_ALL_ACCESS, nullptr, &key, nullptr) == ERROR_SUCCESS);
    RegCloseKey(key);
    // This key shares its upper part with the volatile key made above. If that request had made
    // Software or Microsoft volatile too, the next cleanup would delete this key with them.
    constexpr auto runOnce = L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce";
    setText(Key(runOnce, KEY_ALL_ACCESS, HKEY_CURRENT_USER), L"Client", L"client.exe");
    platform::registry::deleteVolatileKeys();
    CHECK(open(HKEY_CURRENT_USER, runOnce) == ERROR_SUCCESS);
}

// Writers are killed at random moments, also while the machine is new. Each reports a number after writing
// it. All reported numbers must be there afterwards, and no process may wait for a killed one.
TEST_CASE("kill -9 loses no written value and blocks no process") {
    using namespace std::chrono;
    constexpr int machines = 8;
    constexpr int kills = 40;
    std::minstd_rand random(std::random_device{}());
    DWORD written = 0;
    for (int round = 0; round < machines; ++round) {
        const AdministratorsMachine machine;
        std::array<Writer, 4> writers;
        // All writers start at once on an empty machine, so they also compete to set it up.
        for (std::size_t i = 0; i < writers.size(); ++i) writers[i].start(i);
        for (int killed = 0; killed < kills; ++killed) {
            const auto index = random() % writers.size();
            auto& writer = writers[index];
            std::this_thread::sleep_for(microseconds(random() % 4000));
            writer.kill();

            // Measures from the kill until this process has opened the key, read it and written to
            // it. A lock left behind by the killed writer would show as a delay.
            const auto asked = steady_clock::now();
            const Key key(Writer::path(index).c_str());
            const DWORD count = number(key, L"Count");
            REQUIRE(setNumber(key, L"Checked", count) == ERROR_SUCCESS);
            CHECK(steady_clock::now() - asked < seconds(5));
            // The writer may have written another number without reporting it.
            REQUIRE((count == writer.told || count == writer.told + 1));
            REQUIRE(number(key, L"Again") == count);
            // The new writer counts on from the stored number, so the comparison must begin there.
            // It then also holds if that writer is killed before its first report.
            writer.told = count;
            writer.start(index);
        }
        for (auto& writer : writers) {
            writer.kill();
            written += writer.told;
        }
        // SQLite answers with the single row "ok" if the file is intact.
        auto check = platform::database::query("PRAGMA integrity_check");
        REQUIRE(check.next());
        CHECK(check.get<std::string>(0) == "ok");
    }
    // Sums up the last reported numbers of all writers. More than 8 * 40 = 320 means more than one
    // number per kill on average, so the kills did hit writers at work.
    CHECK(written > machines * kills);
}
