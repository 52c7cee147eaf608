#pragma once

// Makes the images, themes and texts of the windows available under ":/". May be called again.
void registerResources();

inline constexpr char productIconPath[] = ":/qtPlatform/vdkicon.ico";
