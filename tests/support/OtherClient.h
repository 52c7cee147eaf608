#pragma once

#include <filesystem>

#include "common/ScopedHandle.h"
#include "support/HelperPackage.h"
#include "system/ProgramStart.h"
#include "text/Text.h"

// A program of the client's name and signer that runs in a folder of its own and does nothing.
class OtherClient {
public:
    explicit OtherClient(const std::filesystem::path& folder) : program(folder / "VeyradeskService.exe") {
        std::filesystem::create_directory(folder);
        const auto signedOnce = folder.parent_path() / "signed";
        if (!exists(signedOnce)) {
            std::filesystem::copy_file("/usr/bin/sleep", signedOnce);
            sign(signedOnce);
        }
        std::filesystem::copy_file(signedOnce, program);
        PROCESS_INFORMATION started{};
        if (!common::util::startProgram(program, {L'"' + text::toWide(program.string()) + L"\" 100"},
                                        started))
            throw std::runtime_error("The program does not start");
        CloseHandle(started.hThread);
        _process.reset(started.hProcess);
    }
    ~OtherClient() { TerminateProcess(_process.get(), 0); }

    const std::filesystem::path program;

private:
    common::ScopedHandle _process;
};
