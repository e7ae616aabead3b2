#pragma once

#include <QBuffer>

#include <memory>

class QAudioSink;

/// The sounds that the surveyor hears without looking at the screen. Playing never waits.
class EventSounds {
public:
    EventSounds();
    ~EventSounds();

    /// Events 1 to 12; any other number sounds like a warning. Silent on a machine without a loudspeaker.
    void play(int event);

    static constexpr int sampleRate = 22050;
    /// The sound as 16-bit samples, one channel.
    static QByteArray samples(int event);

private:
    std::unique_ptr<QAudioSink> m_output;
    QBuffer m_sound;
};
