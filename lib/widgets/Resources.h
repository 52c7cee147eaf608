#pragma once

// Makes the images, themes and texts of the windows available under ":/". A second call does no harm.
void registerResources();

// The product's icon, which every window, the tray and each notification have.
inline constexpr char productIconPath[] = ":/qtPlatform/vdkicon.ico";
