// What the client's picture is compared with: one loop that copies the screen and encodes it. Prints the
// milliseconds of processor time for a frame.
//   BareEncoder SECONDS
#include <sys/mman.h>
#include <sys/resource.h>
#include <xcb/shm.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "api/video/i420_buffer.h"
#include "api/video/video_bitrate_allocation.h"
#include "api/video_codecs/video_encoder.h"
#include "libyuv.h"
#include "media/base/codec.h"
#include "modules/video_coding/codecs/h264/include/h264.h"
#include "rtc_base/time_utils.h"

namespace {

constexpr int framesPerSecond = 30, kilobits = 4000;

struct Nowhere : webrtc::EncodedImageCallback {
    Result OnEncodedImage(const webrtc::EncodedImage&, const webrtc::CodecSpecificInfo*) override {
        return Result(Result::OK);
    }
};

double cpuMilliseconds() {
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    return static_cast<double>(used.ru_utime.tv_sec + used.ru_stime.tv_sec) * 1e3 +
           static_cast<double>(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e3;
}

} // namespace

int main(int count, char** values) {
    const int frames = (count > 1 ? std::atoi(values[1]) : 5) * framesPerSecond;
    auto* const connection = xcb_connect(nullptr, nullptr);
    if (xcb_connection_has_error(connection)) return 1;
    const auto* const screen = xcb_setup_roots_iterator(xcb_get_setup(connection)).data;
    const std::uint16_t width = screen->width_in_pixels, height = screen->height_in_pixels;
    const std::uint32_t size = 4U * width * height;
    const auto segment = xcb_generate_id(connection);
    auto* const memory = xcb_shm_create_segment_reply(
        connection, xcb_shm_create_segment(connection, segment, size, false), nullptr);
    if (!memory) return 1;
    const auto* const pixels = static_cast<const std::uint8_t*>(
        mmap(nullptr, size, PROT_READ, MAP_SHARED, *xcb_shm_create_segment_reply_fds(connection, memory), 0));

    const auto encoder =
        webrtc::H264Encoder::Create(cricket::VideoCodec(webrtc::SupportedH264Codecs().front()));
    webrtc::VideoCodec codec;
    codec.codecType = webrtc::kVideoCodecH264;
    codec.width = width;
    codec.height = height;
    codec.maxFramerate = framesPerSecond;
    codec.startBitrate = codec.maxBitrate = kilobits;
    codec.mode = webrtc::VideoCodecMode::kScreensharing;
    codec.qpMax = 56;
    codec.H264()->keyFrameInterval = 3000;
    codec.H264()->numberOfTemporalLayers = 1;
    if (encoder->InitEncode(&codec, {webrtc::VideoEncoder::Capabilities(false), 8, 1200}) != 0) return 1;
    Nowhere nowhere;
    encoder->RegisterEncodeCompleteCallback(&nowhere);
    webrtc::VideoBitrateAllocation bits;
    bits.SetBitrate(0, 0, kilobits * 1000);
    encoder->SetRates({bits, framesPerSecond});

    const double before = cpuMilliseconds();
    auto next = std::chrono::steady_clock::now();
    for (int i = 0; i < frames; ++i, next += std::chrono::microseconds(1'000'000 / framesPerSecond)) {
        std::this_thread::sleep_until(next);
        std::free(xcb_shm_get_image_reply(connection,
                                          xcb_shm_get_image(connection, screen->root, 0, 0, width, height,
                                                            ~0U, XCB_IMAGE_FORMAT_Z_PIXMAP, segment, 0),
                                          nullptr));
        const auto picture = webrtc::I420Buffer::Create(width, height);
        libyuv::ARGBToI420(pixels, width * 4, picture->MutableDataY(), picture->StrideY(),
                           picture->MutableDataU(), picture->StrideU(), picture->MutableDataV(),
                           picture->StrideV(), width, height);
        encoder->Encode(webrtc::VideoFrame::Builder()
                            .set_video_frame_buffer(picture)
                            .set_timestamp_rtp(static_cast<std::uint32_t>(i * 90000 / framesPerSecond))
                            .set_timestamp_us(rtc::TimeMicros())
                            .build(),
                        nullptr);
    }
    std::printf("%.2f\n", (cpuMilliseconds() - before) / frames);
}
