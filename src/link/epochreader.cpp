#include "link/epochreader.h"

namespace {

constexpr size_t linesOfAnEpoch = 17; // the ZDA sentence and 16 more; further lines are left out

int secondsOfDay(QByteArrayView zda)
{
    const QByteArrayView time = zda.sliced(zda.indexOf(',') + 1);
    const auto pair = [time](int at) { return time.size() >= at + 2 ? time.sliced(at, 2).toInt() : 0; };
    return pair(0) * 3600 + pair(2) * 60 + pair(4);
}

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
