#pragma once

#include <QBuffer>

#include <memory>

class QAudioSink;

/// Sounds for the surveyor, who does not always look at the screen. Playing does not block.
class EventSounds {
public:
    EventSounds();
    ~EventSounds();

    /// Plays the sound of an event from 1 to 12, or the warning for any other number. Does nothing if there is no
    /// loudspeaker.
    void play(int event);

    static constexpr int sampleRate = 22050;
    /// Returns the sound as 16-bit samples with one channel.
    static QByteArray samples(int event);

private:
    std::unique_ptr<QAudioSink> m_output;
    QBuffer m_sound;
};
