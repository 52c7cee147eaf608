#pragma once

#include <memory>

#include "api/video_codecs/video_encoder_factory.h"
#include "platform/media/program/Sending.h"

// Offers H.264 first, since browsers decode it with the smallest delay, and VP8 for browsers without it.
std::unique_ptr<webrtc::VideoEncoderFactory> makeEncoders(Sending& sending);
// Takes effect with the next picture. A smaller value gives sharper pictures and needs more bandwidth. With
// -1 the encoder decides.
void setMostQuantization(int value);
