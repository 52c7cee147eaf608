#pragma once

#include <memory>

#include "api/transport/network_control.h"
#include "platform/media/program/Sending.h"

// The library's bandwidth control, with corrections for pictures of a screen. It also reports when each
// packet is sent and when it has arrived.
std::unique_ptr<webrtc::NetworkControllerFactoryInterface> makeBandwidthControl(Sending& sending);
