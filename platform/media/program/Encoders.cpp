#include "platform/media/program/Encoders.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>

#include "api/video_codecs/video_encoder.h"
#include "api/video_codecs/video_encoder_factory_template.h"
#include "api/video_codecs/video_encoder_factory_template_libvpx_vp8_adapter.h"
#include "api/video_codecs/video_encoder_factory_template_open_h264_adapter.h"
#include "platform/media/program/Av1Encoder.h"

namespace {

const webrtc::SdpVideoFormat av1("AV1");

std::atomic<int> mostQuantization = -1;
std::atomic<bool> isWholeDemanded = false;

// The library fixes the quantization when an encoder begins, so another value begins it anew.
class AdjustableEncoder final : public webrtc::VideoEncoder {
public:
    explicit AdjustableEncoder(std::unique_ptr<webrtc::VideoEncoder> encoder)
        : _encoder(std::move(encoder)) {}

    int InitEncode(const webrtc::VideoCodec* codec, const Settings& settings) override {
        _codec = *codec;
        _settings.emplace(settings);
        return begin();
    }
    int32_t RegisterEncodeCompleteCallback(webrtc::EncodedImageCallback* callback) override {
        _callback = callback;
        return _encoder->RegisterEncodeCompleteCallback(callback);
    }
    int32_t Release() override { return _encoder->Release(); }
    int32_t Encode(const webrtc::VideoFrame& frame,
                   const std::vector<webrtc::VideoFrameType>* types) override {
        if (_quantization != mostQuantization && _settings) {
            _encoder->Release();
            if (const int result = begin(); result != 0) return result;
            _encoder->RegisterEncodeCompleteCallback(_callback);
            if (_rates) _encoder->SetRates(*_rates);
        }
        if (!isWholeDemanded.exchange(false)) return _encoder->Encode(frame, types);
        const std::vector whole(types ? types->size() : 1, webrtc::VideoFrameType::kVideoFrameKey);
        return _encoder->Encode(frame, &whole);
    }
    void SetRates(const RateControlParameters& rates) override {
        _rates = rates;
        _encoder->SetRates(rates);
    }
    void SetFecControllerOverride(webrtc::FecControllerOverride* controller) override {
        _encoder->SetFecControllerOverride(controller);
    }
    void OnPacketLossRateUpdate(float rate) override { _encoder->OnPacketLossRateUpdate(rate); }
    void OnRttUpdate(int64_t milliseconds) override { _encoder->OnRttUpdate(milliseconds); }
    void OnLossNotification(const LossNotification& notification) override {
        _encoder->OnLossNotification(notification);
    }
    EncoderInfo GetEncoderInfo() const override { return _encoder->GetEncoderInfo(); }

private:
    int begin() {
        _quantization = mostQuantization;
        auto codec = _codec;
        if (_quantization >= 0) codec.qpMax = static_cast<unsigned>(std::max(_quantization, 1));
        return _encoder->InitEncode(&codec, *_settings);
    }

    const std::unique_ptr<webrtc::VideoEncoder> _encoder;
    webrtc::VideoCodec _codec;
    std::optional<Settings> _settings;
    std::optional<RateControlParameters> _rates;
    webrtc::EncodedImageCallback* _callback = nullptr;
    int _quantization = -1;
};

// What was chosen with the browser, for the way back from AV1. The library makes a new selector after each
// change.
class UsualFormat {
public:
    void set(const webrtc::SdpVideoFormat& format) {
        const std::lock_guard lock(_mutex);
        _format = format;
    }
    absl::optional<webrtc::SdpVideoFormat> get() const {
        const std::lock_guard lock(_mutex);
        return _format;
    }

private:
    mutable std::mutex _mutex;
    absl::optional<webrtc::SdpVideoFormat> _format;
};

// Takes AV1 on a thin line, where what a picture weighs counts more than what it costs.
class Selector final : public webrtc::VideoEncoderFactory::EncoderSelectorInterface {
public:
    explicit Selector(std::shared_ptr<UsualFormat> usual) : _usual(std::move(usual)) {}

    void OnCurrentEncoder(const webrtc::SdpVideoFormat& format) override {
        _isForThinLine = format.name == av1.name;
        if (!_isForThinLine) _usual->set(format);
    }
    absl::optional<webrtc::SdpVideoFormat> OnAvailableBitrate(const webrtc::DataRate& rate) override {
        if (!_isForThinLine && rate.kbps() > 0 && rate.kbps() < thin) return av1;
        if (_isForThinLine && rate.kbps() > wide) return _usual->get();
        return absl::nullopt;
    }
    absl::optional<webrtc::SdpVideoFormat> OnEncoderBroken() override { return absl::nullopt; }

private:
    // In kbit/s. Far from each other, since each change costs a whole picture.
    static constexpr int thin = 1000, wide = 2500;

    const std::shared_ptr<UsualFormat> _usual;
    bool _isForThinLine = false;
};

class Encoders final : public webrtc::VideoEncoderFactory {
public:
    explicit Encoders(std::function<void()> wantsNext) : _wantsNext(std::move(wantsNext)) {}

    std::vector<webrtc::SdpVideoFormat> GetSupportedFormats() const override {
        auto formats = _factory.GetSupportedFormats();
        formats.push_back(av1);
        return formats;
    }
    std::unique_ptr<webrtc::VideoEncoder> CreateVideoEncoder(const webrtc::SdpVideoFormat& format) override {
        auto encoder =
            format.name == av1.name ? makeAv1Encoder(_wantsNext) : _factory.CreateVideoEncoder(format);
        return encoder ? std::make_unique<AdjustableEncoder>(std::move(encoder)) : nullptr;
    }
    std::unique_ptr<EncoderSelectorInterface> GetEncoderSelector() const override {
        return std::make_unique<Selector>(_usual);
    }

private:
    const std::function<void()> _wantsNext;
    const std::shared_ptr<UsualFormat> _usual = std::make_shared<UsualFormat>();
    webrtc::VideoEncoderFactoryTemplate<webrtc::OpenH264EncoderTemplateAdapter,
                                        webrtc::LibvpxVp8EncoderTemplateAdapter>
        _factory;
};

} // namespace

std::unique_ptr<webrtc::VideoEncoderFactory> makeEncoders(std::function<void()> wantsNext) {
    return std::make_unique<Encoders>(std::move(wantsNext));
}

void setMostQuantization(int value) {
    mostQuantization = value;
}

void demandWholePicture() {
    isWholeDemanded = true;
}
