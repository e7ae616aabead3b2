#include "instrument/instrument.h"

#include "foundation/text.h"
#include "text_instrument.h"

#include <QScopedValueRollback>

void Instrument::measure(const Want &want, ReadingHandler take, CompletionHandler ended)
{
    if (const auto failure = m_run ? Failure{CLoadStr(text::InstrumentStillMeasures)} : whyNotReady(want)) {
        if (ended)
            ended(failure);
        return;
    }
    m_run = Run{std::move(take), std::move(ended), want.isSeries};
    emit changed();
    startMeasuring(want);
}

void Instrument::cancel()
{
    if (!m_run)
        return;
    m_run->take = nullptr;
    stopMeasuring();
    finish(Failure());
}

bool Instrument::deliver(const Reading &reading)
{
    if (!m_run || !m_run->take || m_isDelivering)
        return false;
    const ReadingHandler take = m_run->take; // a copy, because the handler may cancel the measurement
    const QScopedValueRollback delivering(m_isDelivering, true);
    emit measured(reading);
    return take(reading);
}

void Instrument::finish(const std::optional<Failure> &failure)
{
    const std::optional<Run> run = std::exchange(m_run, std::nullopt);
    if (!run)
        return;
    emit changed();
    if (run->ended)
        run->ended(failure);
}
