#include "kit/device/audio.h"

#include <QAudioDevice>
#include <QAudioSink>
#include <QAudioSource>
#include <QIODevice>
#include <QMediaDevices>

namespace {

QAudioFormat qtFormat(const SoundFormat &format)
{
    QAudioFormat result;
    result.setChannelCount(format.channels);
    result.setSampleRate(format.samplesPerSecond);
    result.setSampleFormat(format.bitsPerSample == 8 ? QAudioFormat::UInt8
            : format.bitsPerSample == 16             ? QAudioFormat::Int16
                                                     : QAudioFormat::Unknown);
    return result;
}

struct Recording : AudioDevices::Stream {
    Recording(const QAudioDevice &device, const QAudioFormat &format) : source(device, format) { }
    QAudioSource source;
};

struct Playback : AudioDevices::Stream {
    Playback(const QAudioDevice &device, const QAudioFormat &format) : sink(device, format) { }
    QAudioSink sink;
    QObject listener; // destroyed before the sink, which signals its own end
};

class SystemAudio : public AudioDevices {
public:
    std::unique_ptr<Stream> record(const SoundFormat &format, std::function<void(const QByteArray &)> take) override
    {
        const QAudioDevice microphone = QMediaDevices::defaultAudioInput();
        if (microphone.isNull())
            return nullptr;
        auto recording = std::make_unique<Recording>(microphone, qtFormat(format));
        QIODevice *samples = recording->source.start();
        if (!samples || recording->source.error() != QAudio::NoError)
            return nullptr;
        QObject::connect(samples, &QIODevice::readyRead, samples, [samples, take] { take(samples->readAll()); });
        return recording;
    }

    std::unique_ptr<Stream> play(const SoundFormat &format, QIODevice &samples, std::function<void()> ended) override
    {
        const QAudioDevice speaker = QMediaDevices::defaultAudioOutput();
        if (speaker.isNull() || !qtFormat(format).isValid())
            return nullptr;
        auto playback = std::make_unique<Playback>(speaker, qtFormat(format));
        playback->sink.start(&samples);
        if (playback->sink.error() != QAudio::NoError)
            return nullptr;
        QObject::connect(
            &playback->sink, &QAudioSink::stateChanged, &playback->listener,
            [&samples, ended](QAudio::State state) {
                if (state == QAudio::StoppedState || (state == QAudio::IdleState && samples.atEnd()))
                    ended();
            },
            Qt::QueuedConnection);
        return playback;
    }
};

} // namespace

AudioDevices &AudioDevices::system()
{
    static SystemAudio devices;
    return devices;
}
