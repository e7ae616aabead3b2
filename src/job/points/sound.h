#pragma once

#include "foundation/failure.h"
#include "kit/device/audio.h"

#include <QFile>
#include <QSaveFile>

#include <optional>

/// Records and plays the voice note of one point: a WAV file of 8-bit mono samples at 11025 Hz.
class CSound {
public:
    /// `notePath` is that of PointFiles::voiceNote(), and may be empty. Borrows the devices.
    CSound(const QString &notePath, AudioDevices &devices) : m_notePath(notePath), m_devices(devices) { }

    /// Called when a playback has reached its end.
    std::function<void()> played;

    bool NoteExists() const { return QFile::exists(m_notePath); }
    bool isRecording() const { return m_recording != nullptr; }
    bool isBusy() const { return m_stream != nullptr; }

    /// Starts a recording. An existing note stays until the new one is complete.
    [[nodiscard]] std::optional<Failure> Record();
    [[nodiscard]] std::optional<Failure> Play();
    /// Ends a playback, or ends a recording and saves it.
    [[nodiscard]] std::optional<Failure> StopPlayback();
    bool DeleteNote();

private:
    QString m_notePath;
    AudioDevices &m_devices;
    std::unique_ptr<QSaveFile> m_recording;
    QFile m_playing;
    std::unique_ptr<AudioDevices::Stream> m_stream; // last, so that it is destroyed before the files that it uses
};
