#include "exchange/exportfile.h"

#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "text_exchange.h"

#include <charconv>

namespace {

constexpr std::size_t pieceSize = 1 << 18;
constexpr int stepsBetweenUpdates = 2048;

} // namespace

ExportFile::ExportFile(const QString &path, qint64 steps, PercentCallback progress)
    : m_file(path),
      m_progress(std::move(progress)),
      m_steps(std::max<qint64>(steps, 1))
{
    if (!m_file.open(QIODevice::WriteOnly))
        m_state = ExchangeOutcome::Failed;
}

ExportFile &ExportFile::operator<<(Fixed number)
{
    char digits[400]; // the largest double has 309 digits before the point
    const auto end = std::to_chars(digits, std::end(digits), number.value, std::chars_format::fixed, number.decimals);
    m_pending.append(digits, end.ptr);
    return *this;
}

void ExportFile::writePending()
{
    // On a full memory card, a large write may store only a part of the data, which finishWholeFile() would not notice.
    const auto size = qint64(m_pending.size());
    if (m_state == ExchangeOutcome::Done && m_file.write(m_pending.data(), size) != size)
        m_state = ExchangeOutcome::Failed;
    m_pending.clear();
}

bool ExportFile::step()
{
    if (m_pending.size() >= pieceSize)
        writePending();
    constexpr qint64 maxPercent = 99; // 100 is reported when the file is on the disk
    const bool reportsProgress = m_done++ % stepsBetweenUpdates == 0 && m_progress && m_state == ExchangeOutcome::Done;
    if (reportsProgress && !m_progress(int(std::min(m_done * 100 / m_steps, maxPercent))))
        m_state = ExchangeOutcome::Cancelled;
    return m_state == ExchangeOutcome::Done;
}

ExchangeOutcome ExportFile::finish()
{
    writePending();
    if (m_state == ExchangeOutcome::Cancelled)
        return ExchangeOutcome::cancelled();
    const Failure notWritten{CLoadStr(text::ExchangeNotWritten).arg(m_file.fileName())};
    if (const auto failure = m_state == ExchangeOutcome::Done ? finishWholeFile(m_file, notWritten) : notWritten)
        return ExchangeOutcome::failed(*failure);
    if (m_progress)
        m_progress(100);
    return {.remarks = {CLoadStr(text::ExchangeWritten).arg(m_file.fileName())}};
}
