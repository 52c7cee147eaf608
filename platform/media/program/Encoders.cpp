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
#include "platform/media/program/Leaps.h"
#include "platform/media/program/LongSearch.h"

namespace {

const webrtc::SdpVideoFormat av1("AV1");

std::atomic<int> mostQuantization = -1;

// Wraps an encoder. Makes a whole picture when Sending asks for one, and reports the result of each picture.
// The library sets the quantization only at the start of an encoder, so a new value restarts it.
class AdjustableEncoder final : public webrtc::VideoEncoder, webrtc::EncodedImageCallback {
public:
    AdjustableEncoder(std::unique_ptr<webrtc::VideoEncoder> encoder, Sending& sending, bool isExpensive)
        : _encoder(std::move(encoder)), _sending(sending), _isExpensive(isExpensive) {}

    int InitEncode(const webrtc::VideoCodec* codec, const Settings& settings) override {
        _codec = *codec;
        _settings.emplace(settings);
        return begin();
    }
    int32_t RegisterEncodeCompleteCallback(webrtc::EncodedImageCallback* callback) override {
        _callback = callback;
        return _encoder->RegisterEncodeCompleteCallback(callback ? this : nullptr);
    }
    int32_t Release() override { return _encoder->Release(); }
    int32_t Encode(const webrtc::VideoFrame& frame,
                   const std::vector<webrtc::VideoFrameType>* types) override {
        if (_quantization != mostQuantization && _settings) {
            _encoder->Release();
            if (const int result = begin(); result != 0) return result;
            _encoder->RegisterEncodeCompleteCallback(this);
            if (_rates) _encoder->SetRates(*_rates);
        }
        using Type = webrtc::VideoFrameType;
        const bool isRequested =
            types && std::find(types->begin(), types->end(), Type::kVideoFrameKey) != types->end();
        const std::vector type{_sending.isWhole(isRequested, _isExpensive) ? Type::kVideoFrameKey
                                                                           : Type::kVideoFrameDelta};
        const auto picture = frame.video_frame_buffer()->ToI420();
        setLongSearch(_leaps.areIn(picture->DataY(), static_cast<std::size_t>(picture->StrideY()),
                                   static_cast<std::size_t>(picture->width()),
                                   static_cast<std::size_t>(picture->height())));
        _size = 0;
        const int result = _encoder->Encode(frame, &type);
        _sending.onEncoded(frame.id(), _size);
        return result;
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
    Result OnEncodedImage(const webrtc::EncodedImage& image,
                          const webrtc::CodecSpecificInfo* about) override {
        _size += image.size();
        return _callback->OnEncodedImage(image, about);
    }
    void OnDroppedFrame(DropReason reason) override { _callback->OnDroppedFrame(reason); }

    int begin() {
        _quantization = mostQuantization;
        auto codec = _codec;
        if (_quantization >= 0) codec.qpMax = static_cast<unsigned>(std::max(_quantization, 1));
        return _encoder->InitEncode(&codec, *_settings);
    }

    const std::unique_ptr<webrtc::VideoEncoder> _encoder;
    Sending& _sending;
    // A whole picture would block the line for seconds.
    const bool _isExpensive;
    webrtc::VideoCodec _codec;
    std::optional<Settings> _settings;
    std::optional<RateControlParameters> _rates;
    webrtc::EncodedImageCallback* _callback = nullptr;
    int _quantization = -1;
    std::size_t _size = 0;
    Leaps _leaps;
};

// The codec agreed with the browser, for the change back from AV1. The library makes a new selector after
// each change.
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

// Chooses AV1 on a slow line, where small pictures matter more than processor time.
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
    // In kbit/s. The values are far apart, since each change needs a whole picture.
    static constexpr int thin = 1000, wide = 2500;

    const std::shared_ptr<UsualFormat> _usual;
    bool _isForThinLine = false;
};

class Encoders final : public webrtc::VideoEncoderFactory {
public:
    explicit Encoders(Sending& sending) : _sending(sending) {}

    std::vector<webrtc::SdpVideoFormat> GetSupportedFormats() const override {
        auto formats = _factory.GetSupportedFormats();
        formats.push_back(av1);
        return formats;
    }
    std::unique_ptr<webrtc::VideoEncoder> CreateVideoEncoder(const webrtc::SdpVideoFormat& format) override {
        auto encoder =
            format.name == av1.name ? makeAv1Encoder(_sending) : _factory.CreateVideoEncoder(format);
        if (!encoder) return nullptr;
        return std::make_unique<AdjustableEncoder>(std::move(encoder), _sending, format.name == av1.name);
    }
    std::unique_ptr<EncoderSelectorInterface> GetEncoderSelector() const override {
        return std::make_unique<Selector>(_usual);
    }

private:
    Sending& _sending;
    const std::shared_ptr<UsualFormat> _usual = std::make_shared<UsualFormat>();
    webrtc::VideoEncoderFactoryTemplate<webrtc::OpenH264EncoderTemplateAdapter,
                                        webrtc::LibvpxVp8EncoderTemplateAdapter>
        _factory;
};

} // namespace

std::unique_ptr<webrtc::VideoEncoderFactory> makeEncoders(Sending& sending) {
    return std::make_unique<Encoders>(sending);
}

void setMostQuantization(int value) {
    mostQuantization = value;
}
