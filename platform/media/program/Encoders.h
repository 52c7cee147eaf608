#pragma once

#include <functional>
#include <memory>

#include "api/video_codecs/video_encoder_factory.h"

// H.264 first, since a browser decodes it with the least delay; VP8 for those without it.
// `wantsNext` is called when a picture went out in part, and has to be given again.
// `setMostQuantization` holds from the next picture on, for encoders at work too: the smaller, the sharper,
// at the price of the rate. -1 leaves it to the encoder.
std::unique_ptr<webrtc::VideoEncoderFactory> makeEncoders(std::function<void()> wantsNext);
void setMostQuantization(int value);
// The next picture can be seen without those before it.
void demandWholePicture();
