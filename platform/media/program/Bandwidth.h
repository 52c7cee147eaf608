#pragma once

#include <memory>

#include "api/transport/network_control.h"
#include "platform/media/program/Sending.h"

// The library's own control of the bandwidth, but for what it does badly with pictures of a screen. Says of
// each packet when it is sent and when it has arrived.
std::unique_ptr<webrtc::NetworkControllerFactoryInterface> makeBandwidthControl(Sending& sending);
