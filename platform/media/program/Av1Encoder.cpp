#include "platform/media/program/Av1Encoder.h"

#include <aom/aom_encoder.h>
#include <aom/aomcx.h>

#include <algorithm>
#include <utility>

#include "api/video/encoded_image.h"
#include "api/video/i420_buffer.h"
#include "modules/video_coding/include/video_codec_interface.h"
#include "modules/video_coding/include/video_error_codes.h"
#include "platform/media/program/Strips.h"

namespace {

constexpr int ticksPerSecond = 90'000;
// Quantizer values from 0 to 63. Text looks the same with both, but needs half as many bytes with the second.
constexpr unsigned sharp = 10, sharpEnough = 50;
// The rate control assumes at least so many pictures in a second. With fewer, it would make each one larger.
// Sharpening a still screen would then block a slow line for seconds.
constexpr double fewestPictures = 5;
// The library's value for refreshing a part of the picture each time.
constexpr int sharpenInTurns = 3;

// Switches off methods that are made for films and too slow for live pictures.
constexpr std::pair<int, int> options[] = {
    {AOME_SET_CPUUSED, 10},
    {AV1E_SET_TUNE_CONTENT, AOM_CONTENT_SCREEN},
    {AV1E_SET_ENABLE_PALETTE, 1},
    {AV1E_SET_AQ_MODE, sharpenInTurns},
    {AV1E_SET_ROW_MT, 1},
    {AV1E_SET_TILE_COLUMNS, 2},
    {AV1E_SET_ENABLE_ORDER_HINT, 0},
    {AV1E_SET_ENABLE_TPL_MODEL, 0},
    {AV1E_SET_ENABLE_OBMC, 0},
    {AV1E_SET_ENABLE_GLOBAL_MOTION, 0},
    {AV1E_SET_ENABLE_WARPED_MOTION, 0},
    {AV1E_SET_ENABLE_REF_FRAME_MVS, 0},
    {AV1E_SET_COEFF_COST_UPD_FREQ, 3},
    {AV1E_SET_MODE_COST_UPD_FREQ, 3},
    {AV1E_SET_MV_COST_UPD_FREQ, 3},
};

class Av1Encoder final : public webrtc::VideoEncoder {
public:
    explicit Av1Encoder(Sending& sending) : _sending(sending) {}
    ~Av1Encoder() override { Release(); }

    int InitEncode(const webrtc::VideoCodec* codec, const Settings& settings) override {
        Release();
        aom_codec_enc_cfg_t about;
        if (aom_codec_enc_config_default(aom_codec_av1_cx(), &about, AOM_USAGE_REALTIME) != AOM_CODEC_OK)
            return WEBRTC_VIDEO_CODEC_ERROR;
        about.g_w = codec->width;
        about.g_h = codec->height;
        about.g_timebase = {1, ticksPerSecond};
        about.g_threads = static_cast<unsigned>(std::clamp(settings.number_of_cores, 1, 4));
        about.g_lag_in_frames = 0;
        about.kf_mode = AOM_KF_DISABLED;
        about.rc_end_usage = AOM_CBR;
        // In milliseconds. With a larger buffer, the encoder would save bytes while the screen stands still,
        // and flood the line afterwards.
        about.rc_buf_sz = 1000;
        about.rc_buf_initial_sz = about.rc_buf_optimal_sz = 600;
        about.rc_target_bitrate = std::max(codec->startBitrate, 1U);
        about.rc_dropframe_thresh = 0;
        about.rc_max_quantizer = std::min(codec->qpMax, 63U);
        about.rc_min_quantizer = std::min(sharp, about.rc_max_quantizer);
        if (aom_codec_enc_init(&_encoder, aom_codec_av1_cx(), &about, 0) != AOM_CODEC_OK)
            return WEBRTC_VIDEO_CODEC_ERROR;
        _isOpen = true;
        _strips = {};
        _settings = about;
        _framesPerSecond = std::max(codec->maxFramerate, 1U);
        for (const auto& [option, value] : options) aom_codec_control(&_encoder, option, value);
        return WEBRTC_VIDEO_CODEC_OK;
    }
    int32_t RegisterEncodeCompleteCallback(webrtc::EncodedImageCallback* callback) override {
        _callback = callback;
        return WEBRTC_VIDEO_CODEC_OK;
    }
    int32_t Release() override {
        if (std::exchange(_isOpen, false)) aom_codec_destroy(&_encoder);
        return WEBRTC_VIDEO_CODEC_OK;
    }

    void SetRates(const RateControlParameters& rates) override {
        if (!_isOpen || rates.bitrate.get_sum_bps() == 0) return;
        _settings.rc_target_bitrate = std::max(rates.bitrate.get_sum_kbps(), 1U);
        aom_codec_enc_config_set(&_encoder, &_settings);
        _framesPerSecond = std::max(rates.framerate_fps, fewestPictures);
    }

    int32_t Encode(const webrtc::VideoFrame& frame,
                   const std::vector<webrtc::VideoFrameType>* types) override {
        if (!_isOpen || !_callback) return WEBRTC_VIDEO_CODEC_UNINITIALIZED;
        const bool isWhole = types && types->front() == webrtc::VideoFrameType::kVideoFrameKey;
        const auto picture =
            _strips.next(frame.video_frame_buffer()->ToI420(), _settings.rc_target_bitrate, isWhole);
        setSharpening(!_strips.isMoreLeft());
        aom_image_t image{};
        aom_img_wrap(&image, AOM_IMG_FMT_I420, _settings.g_w, _settings.g_h, 1, nullptr);
        const std::pair<const std::uint8_t*, int> planes[] = {{picture->DataY(), picture->StrideY()},
                                                              {picture->DataU(), picture->StrideU()},
                                                              {picture->DataV(), picture->StrideV()}};
        for (int i = 0; i < 3; ++i) {
            image.planes[i] = const_cast<std::uint8_t*>(planes[i].first);
            image.stride[i] = planes[i].second;
        }

        const auto duration = static_cast<unsigned long>(ticksPerSecond / _framesPerSecond);
        // The rate control needs regular times, which pictures of a screen don't have.
        _time += static_cast<aom_codec_pts_t>(duration);
        if (aom_codec_encode(&_encoder, &image, _time, duration, isWhole ? AOM_EFLAG_FORCE_KF : 0) !=
            AOM_CODEC_OK)
            return WEBRTC_VIDEO_CODEC_ERROR;
        aom_codec_iter_t position = nullptr;
        while (const auto* const packet = aom_codec_get_cx_data(&_encoder, &position)) {
            if (packet->kind != AOM_CODEC_CX_FRAME_PKT || packet->data.frame.sz == 0) continue;
            _strips.learn(packet->data.frame.sz);
            send(frame, *packet);
        }
        if (_strips.isMoreLeft()) _sending.onPart();
        return WEBRTC_VIDEO_CODEC_OK;
    }

    EncoderInfo GetEncoderInfo() const override {
        EncoderInfo about;
        about.implementation_name = "libaom";
        about.is_hardware_accelerated = false;
        about.scaling_settings = ScalingSettings::kOff;
        return about;
    }

private:
    // Visible content is only sharpened when the whole picture has arrived.
    void setSharpening(bool isWanted) {
        const auto finest = std::min(isWanted ? sharp : sharpEnough, _settings.rc_max_quantizer);
        if (_settings.rc_min_quantizer == finest) return;
        _settings.rc_min_quantizer = finest;
        aom_codec_enc_config_set(&_encoder, &_settings);
        aom_codec_control(&_encoder, AV1E_SET_AQ_MODE, isWanted ? sharpenInTurns : 0);
    }

    void send(const webrtc::VideoFrame& frame, const aom_codec_cx_pkt_t& packet) {
        webrtc::EncodedImage image;
        image.SetEncodedData(webrtc::EncodedImageBuffer::Create(
            static_cast<const std::uint8_t*>(packet.data.frame.buf), packet.data.frame.sz));
        image._frameType = packet.data.frame.flags & AOM_FRAME_IS_KEY
                               ? webrtc::VideoFrameType::kVideoFrameKey
                               : webrtc::VideoFrameType::kVideoFrameDelta;
        image._encodedWidth = _settings.g_w;
        image._encodedHeight = _settings.g_h;
        image.SetTimestamp(frame.timestamp());
        image.capture_time_ms_ = frame.render_time_ms();
        image.rotation_ = frame.rotation();
        image.SetColorSpace(frame.color_space());
        image.content_type_ = webrtc::VideoContentType::SCREENSHARE;
        aom_codec_control(&_encoder, AOME_GET_LAST_QUANTIZER, &image.qp_);
        webrtc::CodecSpecificInfo about;
        about.codecType = webrtc::kVideoCodecAV1;
        _callback->OnEncodedImage(image, &about);
    }

    Sending& _sending;
    Strips _strips;
    aom_codec_ctx_t _encoder{};
    aom_codec_enc_cfg_t _settings{};
    webrtc::EncodedImageCallback* _callback = nullptr;
    aom_codec_pts_t _time = 0;
    double _framesPerSecond = 30;
    bool _isOpen = false;
};

} // namespace

std::unique_ptr<webrtc::VideoEncoder> makeAv1Encoder(Sending& sending) {
    return std::make_unique<Av1Encoder>(sending);
}
