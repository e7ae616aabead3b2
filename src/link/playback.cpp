#include "playback.h"

#include "bytelink.h"
#include "text.h"
#include "text_link.h"
#include "waker.h"
#include <QElapsedTimer>
#include <QFile>

namespace {

constexpr int longestLine = 2000;
constexpr size_t linesOfAnEpoch = 17; // the ZDA sentence and 16 more; the rest is left out

int secondsOfDay(QByteArrayView zda)
{
    const QByteArrayView time = zda.sliced(zda.indexOf(',') + 1);
    const auto pair = [time](int at) { return time.size() >= at + 2 ? time.sliced(at, 2).toInt() : 0; };
    return pair(0) * 3600 + pair(2) * 60 + pair(4);
}

class PlaybackLink : public ByteLink {
public:
    explicit PlaybackLink(const QString &path) : m_file(path) {}

    bool open() { return m_file.open(QIODevice::ReadOnly); }
    QString problem() const { return m_file.errorString(); }

    Arrival read(QByteArray &bytes, int timeoutMs, Waker &waker) override
    {
        if (m_ready.lines.empty() && !findNextEpoch())
            return wait(timeoutMs, waker); // no epoch in the whole file
        const qint64 early = m_ready.dueSeconds * 1000LL - m_sinceFirst.elapsed();
        if (early > timeoutMs && timeoutMs >= 0)
            return wait(timeoutMs, waker);
        if (early > 0 && wait(int(early), waker) == Interrupted)
            return Interrupted;
        bytes.clear();
        for (const QByteArray &line : m_ready.lines)
            bytes += line + "\r\n";
        m_ready.lines.clear();
        return Bytes;
    }

    bool write(QByteArrayView, Waker &) override { return false; }
    QString description() const override { return m_file.fileName(); }

private:
    static Arrival wait(int timeoutMs, Waker &waker)
    {
        return waker.waitFor(-1, timeoutMs) == Waker::Woken ? Interrupted : Nothing;
    }

    bool findNextEpoch()
    {
        for (int pass = 0; pass < 2; ++pass) {
            while (!m_file.atEnd()) {
                if (auto epoch = m_reader.addLine(m_file.readLine(longestLine))) {
                    m_ready = std::move(*epoch);
                    if (m_ready.dueSeconds == 0)
                        m_sinceFirst.start();
                    return true;
                }
            }
            // The recording begins anew, and so does its clock. Its unfinished last epoch is left out.
            m_file.seek(0);
            m_reader = {};
        }
        return false;
    }

    QFile m_file;
    EpochReader m_reader;
    EpochReader::Epoch m_ready;
    QElapsedTimer m_sinceFirst;
};

} // namespace

std::optional<EpochReader::Epoch> EpochReader::addLine(QByteArrayView line)
{
    line = line.trimmed();
    if (!line.startsWith("$GPZDA") && !line.startsWith("$GNZDA")) {
        if (m_firstSeconds && m_epoch.lines.size() < linesOfAnEpoch)
            m_epoch.lines.push_back(line.toByteArray());
        return std::nullopt;
    }
    const int seconds = secondsOfDay(line);
    std::optional<Epoch> complete;
    if (m_firstSeconds)
        complete = std::move(m_epoch);
    else
        m_firstSeconds = seconds;
    m_epoch = {seconds - *m_firstSeconds, {line.toByteArray()}};
    return complete;
}

Opened<ByteLink> openPlayback(const QString &path)
{
    auto link = std::make_unique<PlaybackLink>(path);
    if (!link->open())
        return Failure{CLoadStr(text::RecordingNotOpened).arg(path, link->problem())};
    return link;
}
