/*
 * Hands each window process straight to its own main function, with no check before it.
 */
#include "agent-ui/UnattendedUiMain.h"
#include "entry/EntryPoints.h"
#include "ui/UiMain.h"

int SV_UiWinMain(HINSTANCE, HINSTANCE, LPSTR, int) {
    return solvane::ui::uiMain();
}
int SV_UnattendedUiWinMain(HINSTANCE, HINSTANCE, LPSTR, int) {
    return solvane::unattended::unattendedUiMain();
}
