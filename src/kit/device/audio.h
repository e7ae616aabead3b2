#pragma once

#include <QByteArray>

#include <functional>
#include <memory>

class QIODevice;

/// Uncompressed samples.
struct SoundFormat {
    int channels = 1;
    int samplesPerSecond = 11025;
    int bitsPerSample = 8;
};

/// Microphone and loudspeaker. Callbacks come on the caller's thread.
class AudioDevices {
public:
    /// Sound flows for as long as this lives.
    struct Stream {
        virtual ~Stream() = default;
    };

    virtual ~AudioDevices() = default;
    /// Those of this machine.
    static AudioDevices &system();

    // Null when there is no device for the format.
    virtual std::unique_ptr<Stream> record(const SoundFormat &format, std::function<void(const QByteArray &)> take) = 0;
    /// The samples are borrowed. `ended` may end the stream.
    virtual std::unique_ptr<Stream> play(const SoundFormat &format, QIODevice &samples, std::function<void()> ended)
        = 0;
};
