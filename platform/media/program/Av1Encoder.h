#pragma once

#include <memory>

#include "api/video_codecs/video_encoder.h"
#include "platform/media/program/Sending.h"

// Makes an AV1 encoder, which Debian's build of the library does not include. AV1 is the best codec for text
// that browsers support: a page needs a fifth of the bytes of H.264 and is sharp at once. It takes two to
// three times the processor time.
std::unique_ptr<webrtc::VideoEncoder> makeAv1Encoder(Sending& sending);
