#include "kit/device/eventsounds.h"

#include <QAudioDevice>
#include <QAudioSink>
#include <QMediaDevices>

#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

namespace {

struct Tone {
    int hertz; // 0: a pause
    int milliseconds;
};

// Rising tones mean success, falling tones a problem. The more tones, the more important is the event.
const std::vector<Tone> &tones(int event)
{
    static const std::vector<std::vector<Tone>> sounds = {
        {{880, 120}, {0, 60}, {880, 120}}, // warning
        {{880, 90}}, // 1
        {{1319, 90}}, // 2: measured
        {{660, 90}, {880, 90}}, // 3
        {{880, 90}, {660, 140}}, // 4
        {{880, 80}, {1109, 80}, {1319, 160}}, // 5: the target is reached
        {{1760, 25}}, // 6: chosen
        {{1319, 80}, {1109, 80}, {880, 160}}, // 7
        {{988, 90}, {1319, 140}}, // 8
        {{1319, 90}, {988, 140}}, // 9
        {{1568, 60}, {0, 40}, {1568, 60}}, // 10
        {{1175, 60}, {0, 40}, {1175, 60}, {0, 40}, {1175, 60}}, // 11
        {{784, 200}, {0, 80}, {784, 200}}, // 12
    };
    return sounds[event >= 1 && event < static_cast<int>(sounds.size()) ? event : 0];
}

} // namespace

EventSounds::EventSounds() = default;
EventSounds::~EventSounds() = default;

QByteArray EventSounds::samples(int event)
{
    QByteArray bytes;
    for (const Tone &tone : tones(event)) {
        const int count = sampleRate * tone.milliseconds / 1000;
        for (int i = 0; i < count; ++i) {
            // The tone fades in and out, because the loudspeaker would click at a sudden edge.
            const double edge = std::min({1.0, i / 100.0, (count - i) / 100.0});
            const auto sample = static_cast<std::int16_t>(
                12000 * edge * std::sin(2 * std::numbers::pi * tone.hertz * i / sampleRate));
            bytes.append(reinterpret_cast<const char *>(&sample), sizeof sample);
        }
    }
    return bytes;
}

void EventSounds::play(int event)
{
    const QAudioDevice device = QMediaDevices::defaultAudioOutput();
    if (device.isNull())
        return;
    QAudioFormat format;
    format.setSampleRate(sampleRate);
    format.setChannelCount(1);
    format.setSampleFormat(QAudioFormat::Int16);
    m_output.reset();
    m_sound.close();
    m_sound.setData(samples(event));
    m_sound.open(QIODevice::ReadOnly);
    m_output = std::make_unique<QAudioSink>(device, format);
    m_output->start(&m_sound);
}
