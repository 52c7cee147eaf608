#pragma once

#include <memory>

#include "api/video_codecs/video_encoder_factory.h"
#include "platform/media/program/Sending.h"

// H.264 first, since a browser decodes it with the least delay; VP8 for those without it.
std::unique_ptr<webrtc::VideoEncoderFactory> makeEncoders(Sending& sending);
// Holds from the next picture on, for encoders at work too: the smaller, the sharper, at the price of the
// rate. -1 leaves it to the encoder.
void setMostQuantization(int value);
