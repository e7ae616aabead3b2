#pragma once

#include <QByteArray>

#include <functional>
#include <memory>

class QIODevice;

/// The format of uncompressed samples.
struct SoundFormat {
    int channels = 1;
    int samplesPerSecond = 11025;
    int bitsPerSample = 8;
};

/// The microphone and the loudspeaker. Callbacks run on the caller's thread.
class AudioDevices {
public:
    /// Recording or playing continues as long as this object exists.
    struct Stream {
        virtual ~Stream() = default;
    };

    virtual ~AudioDevices() = default;
    /// Returns the devices of this machine.
    static AudioDevices &system();

    // Both functions return nullptr if there is no device for the format.
    virtual std::unique_ptr<Stream> record(const SoundFormat &format, std::function<void(const QByteArray &)> take) = 0;
    /// Borrows `samples`. `ended` may delete the stream.
    virtual std::unique_ptr<Stream> play(const SoundFormat &format, QIODevice &samples, std::function<void()> ended)
        = 0;
};
