#pragma once

#include <memory>

#include "api/video_codecs/video_encoder.h"
#include "platform/media/program/Sending.h"

// The library can send AV1, but Debian built it without the encoder. Of the codecs that browsers know it is
// the one that understands text: a page takes a fifth of what H.264 makes of it, and is sharp at once. It
// costs two to three times the processor time.
std::unique_ptr<webrtc::VideoEncoder> makeAv1Encoder(Sending& sending);
