#include "link/bytelink.h"

#include "foundation/text.h"
#include "link/epochreader.h"
#include "link/waker.h"
#include "text_link.h"
#include <QElapsedTimer>
#include <QFile>

namespace {

constexpr int longestLine = 2000;

class PlaybackLink : public ByteLink {
public:
    explicit PlaybackLink(const QString &path) : m_file(path) { }

    bool open() { return m_file.open(QIODevice::ReadOnly); }
    QString problem() const { return m_file.errorString(); }

    Arrival read(QByteArray &bytes, int timeoutMs, Waker &waker) override
    {
        if (m_ready.lines.empty() && !findNextEpoch())
            return wait(timeoutMs, waker); // the whole file contains no epoch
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
            // The recording starts again, and so does its clock. The incomplete last epoch is left out.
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

Opened<ByteLink> openPlayback(const QString &path)
{
    auto link = std::make_unique<PlaybackLink>(path);
    if (!link->open())
        return Failure{CLoadStr(text::RecordingNotOpened).arg(path, link->problem())};
    return link;
}
