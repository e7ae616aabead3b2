#include "job/points/sound.h"

#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "text_notes.h"

#include <QDataStream>
#include <QtEndian>

namespace {

constexpr int headerSize = 44;
constexpr quint16 uncompressed = 1;

QByteArray headerFor(quint32 sampleBytes)
{
    const SoundFormat format;
    const int frame = format.channels * format.bitsPerSample / 8;
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out.writeRawData("RIFF", 4);
    out << quint32(sampleBytes + headerSize - 8);
    out.writeRawData("WAVEfmt ", 8);
    out << quint32(16) << uncompressed << quint16(format.channels) << quint32(format.samplesPerSecond)
        << quint32(format.samplesPerSecond * frame) << quint16(frame) << quint16(format.bitsPerSample);
    out.writeRawData("data", 4);
    out << sampleBytes;
    return bytes;
}

std::optional<SoundFormat> formatOf(const QByteArray &header)
{
    const auto word = [&header](int at) { return qFromLittleEndian<quint16>(header.constData() + at); };
    if (header.size() < headerSize || !header.startsWith("RIFF") || header.mid(8, 8) != "WAVEfmt "
        || header.mid(36, 4) != "data" || word(20) != uncompressed)
        return std::nullopt;
    return SoundFormat{word(22), qFromLittleEndian<qint32>(header.constData() + 24), word(34)};
}

} // namespace

std::optional<Failure> CSound::Record()
{
    if (isBusy())
        return std::nullopt;
    if (m_notePath.isEmpty())
        return Failure{CLoadStr(text::VoiceNeedsName)};
    auto file = std::make_unique<QSaveFile>(m_notePath);
    if (!file->open(QIODevice::WriteOnly) || file->write(headerFor(0)) != headerSize)
        return Failure{CLoadStr(text::VoiceNotWritten).arg(m_notePath)};
    // The file remembers a failed write, and then does not replace the note.
    m_stream = m_devices.record({}, [&to = *file](const QByteArray &samples) { to.write(samples); });
    if (!m_stream)
        return Failure{CLoadStr(text::VoiceNoMicrophone)};
    m_recording = std::move(file);
    return std::nullopt;
}

std::optional<Failure> CSound::Play()
{
    if (isBusy())
        return std::nullopt;
    m_playing.close();
    m_playing.setFileName(m_notePath);
    const auto format = m_playing.open(QIODevice::ReadOnly) ? formatOf(m_playing.read(headerSize)) : std::nullopt;
    if (!format)
        return Failure{CLoadStr(text::VoiceNotReadable).arg(m_notePath)};
    m_stream = m_devices.play(*format, m_playing, [this] {
        const std::function<void()> tell = played; // a copy, since resetting the stream destroys this lambda
        m_stream.reset();
        if (tell)
            tell();
    });
    return m_stream ? std::nullopt : std::optional(Failure{CLoadStr(text::VoiceNoSpeaker)});
}

std::optional<Failure> CSound::StopPlayback()
{
    m_stream.reset();
    m_playing.close();
    const std::unique_ptr<QSaveFile> file = std::move(m_recording);
    if (!file)
        return std::nullopt;
    const qint64 sampleBytes = file->pos() - headerSize;
    if (sampleBytes <= 0)
        return Failure{CLoadStr(text::VoiceIsEmpty)};
    const Failure notWritten{CLoadStr(text::VoiceNotWritten).arg(m_notePath)};
    if (!file->seek(0) || file->write(headerFor(quint32(sampleBytes))) != headerSize)
        return notWritten;
    return finishWholeFile(*file, notWritten);
}

bool CSound::DeleteNote()
{
    m_stream.reset();
    m_recording.reset();
    m_playing.close();
    return NoteExists() && QFile::remove(m_notePath);
}
