// Pictures of screens with a palette.
#include <catch2/catch.hpp>
#include <cstring>

#include <unistd.h>

#include "screen/server/IQDMScreenServer.h"
#include "support/MachineScreen.h"
#include "support/ScreenSession.h"
#include "support/TestMachine.h"

TEST_CASE("A screen of few colours comes with its palette, again whenever that has changed") {
    const TestMachine machine;
    const MachineScreen display("320x200x8");
    const auto paint = [](const std::string& colour) {
        runOnHost("xterm -bg '" + colour + "' -geometry 20x5+0+0 2> /dev/null &");
    };
    const std::unique_ptr<IQDMScreenServer, decltype(&DestroyScreenServer)> server(CreateScreenServer(),
                                                                                   &DestroyScreenServer);
    REQUIRE(server);
    const auto screen = server->CreateScreen();
    DWORD providers = QDMFullscreenUpdatedProvider | QDMPalettePollProvider;
    REQUIRE(screen->Start(providers, QDMGrabber::BitBlt) == QDMSuccess);
    REQUIRE(screen->SetCaptureScope({QDMGetPrimaryMonitor(), nullptr}) == QDMSuccess);
    const auto next = [&](std::uint32_t& colour) {
        CQDMFrame frame;
        REQUIRE(screen->GetNextFrame(frame) == QDMSuccess);
        const auto& info = frame.image->GetImageInfo();
        REQUIRE(info.IsPalettized());
        REQUIRE(frame.image->GetPalette().size() == 256);
        colour = frame.image->GetPalette()[frame.image->GetData()[info.GetOffset(100, 50)]];
        screen->ReleaseFrame();
        return frame.flags;
    };
    std::uint32_t colour = 0;
    CHECK((next(colour) & (CQDMFrame::Recreated | CQDMFrame::PaletteChanged)) ==
          (CQDMFrame::Recreated | CQDMFrame::PaletteChanged));
    // Each new colour gets a free place in the palette.
    for (const auto& [name, value] : {std::pair("#C83232", 0xC83232U), std::pair("#32A050", 0x32A050U)}) {
        DWORD flags = 0;
        paint(name);
        CHECK(Installation::waitFor([&, wanted = value] {
            flags |= next(colour);
            return colour == wanted;
        }));
        CHECK(flags & CQDMFrame::PaletteChanged);
    }
    CHECK(screen->GetSubscribedProviders() == providers);
}

TEST_CASE("Colours are right, however many bits the screen has for each") {
    const auto [size, colour] = GENERATE(
        table<std::string, std::uint32_t>({{"320x200x15", 0xC8 >> 3 << 10 | 0x32 >> 3 << 5 | 0x32 >> 3},
                                           {"320x200x16", 0xC8 >> 3 << 10 | 0x32 >> 3 << 5 | 0x32 >> 3},
                                           {"320x200x24", 0xC83232},
                                           {"320x200x30", 0xC83232}}));
    CAPTURE(size);
    const TestMachine machine;
    const MachineScreen display(size);
    runOnHost("xterm -bg '#C83232' -geometry 20x5+0+0 2> /dev/null &");
    const std::unique_ptr<IQDMScreenServer, decltype(&DestroyScreenServer)> server(CreateScreenServer(),
                                                                                   &DestroyScreenServer);
    REQUIRE(server);
    const auto screen = server->CreateScreen();
    DWORD providers = QDMFullscreenUpdatedProvider;
    REQUIRE(screen->Start(providers, QDMGrabber::BitBlt) == QDMSuccess);
    REQUIRE(screen->SetCaptureScope({QDMGetPrimaryMonitor(), nullptr}) == QDMSuccess);
    CHECK(Installation::waitFor([&, wanted = colour] {
        CQDMFrame frame;
        REQUIRE(screen->GetNextFrame(frame) == QDMSuccess);
        std::uint32_t pixel = 0;
        const auto& info = frame.image->GetImageInfo();
        std::memcpy(&pixel, frame.image->GetData() + info.GetOffset(100, 50), info.bitsPerPixel / 8);
        screen->ReleaseFrame();
        return pixel == wanted;
    }));
}

TEST_CASE("The screen server knows the desktops, and keeps what it is given") {
    const TestMachine machine;
    const MachineScreen display("320x200");
    const std::unique_ptr<IQDMScreenServer, decltype(&DestroyScreenServer)> server(CreateScreenServer(),
                                                                                   &DestroyScreenServer);
    REQUIRE(server);
    std::vector<std::wstring> names{L"former"};
    CHECK(server->EnumerateDesktops(names) == 2);
    CHECK(names == std::vector<std::wstring>{L"Default", L"Winlogon"});
    CHECK(server->GetValuePair() == 100);
    server->SetValuePair(-1, 2);
    CHECK(server->GetValuePair() == 0x2FFFFFFFF);

    // The arguments of the program that makes the pictures.
    server->SetSupportProcessArguments(L"one \"text\"", L"", L"another");
    const auto screen = server->CreateScreen();
    DWORD providers = QDMFullscreenUpdatedProvider;
    REQUIRE(screen->Start(providers, QDMGrabber::Magnifier) == QDMSuccess);
    REQUIRE(screen->SetCaptureScope({QDMGetPrimaryMonitor(), nullptr}) == QDMSuccess);
    CQDMFrame frame;
    REQUIRE(screen->GetNextFrame(frame) == QDMSuccess);
    const auto process = "$(pgrep QDMSupport -P " + std::to_string(getpid()) + ")";
    CHECK_THAT(outputOf("tr '\\0' '|' < /proc/" + process + "/cmdline"),
               Catch::Contains("|one \"text\"|<empty>|another|"));
    screen->ReleaseFrame();
}
