#include "survey/localization/ui/pairtool.h"

#include "coordsys/localtransformation.h"
#include "foundation/text.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "mapview/ndcview.h"
#include "project/projectcoordsys.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_gnss.h"
#include "text_localization.h"
#include "text_uikit.h"
#include "uikit/ui/dialogs/prompt.h"

PairTool::PairTool(Workbench &bench, InstrumentTools &instruments, MeasuredHandler measured)
    : m_bench(bench),
      m_instruments(instruments),
      m_measured(std::move(measured))
{
    Instruments &all = instruments.instruments();
    all.addTool(MeasureMode::LocalizationPair, *this,
        {.title = CLoadStr(text::PairMode),
            .icon = QStringLiteral("bullseye"),
            .isOffered = [](Instrument &instrument) {
                return isGnssKind(instrument.kind()) && instrument.kind() != InstrumentKind::GnssReference;
            }});
}

PairTool::~PairTool() { m_instruments.instruments().removeTool(*this); }

QString PairTool::caption() const { return CLoadStr(text::PairMode); }

Want PairTool::want() const { return {.acceptCaption = CLoadStr(text::Accept)}; }

bool PairTool::enter()
{
    m_instruments.instruments().SetMeasureMode(MeasureMode::LocalizationPair);
    m_bench.map.SetTitle(CLoadStr(text::PairModeHint)); // set it now, after the previous tool has cleared its own title
    return false;
}

void PairTool::leave() { m_bench.map.SetTitle({}); }

void PairTool::finished()
{
    const auto handOn = [this] { m_measured(*std::exchange(m_grid, std::nullopt)); };
    if (m_grid)
        QMetaObject::invokeMethod(&m_receiver, handOn, Qt::QueuedConnection);
}

bool PairTool::take(const Reading &reading)
{
    if (!reading.gnss)
        return false;
    Reading measured = reading;
    measured.place = m_bench.coordSys.positionsOnGrid()
                         .toProject(reading.gnss->latitude, reading.gnss->longitude, reading.gnss->height)
                         .point;
    const bool isPlain = IsIdentity(m_bench.job.station.localization);
    const bool isStored = CPrompt(CLoadStr(text::PairTitle))
                              .confirmAction(CLoadStr(isPlain ? text::StorePairToo : text::StorePairUnfitted),
                                  text::AnswerStore, text::AnswerSkip);
    const auto stored
        = isStored ? m_instruments.store(measured, {.origin = PointOrigin::measuredAuxiliary()}) : std::nullopt;
    if (stored)
        measured = stored->reading; // the surveyor may have corrected the antenna height there
    else
        record(*reading.gnss);
    m_grid = measured.place;
    return true;
}

/// Records the occupation of a pair that was not stored as a point. Otherwise nothing would tell from which base it was
/// measured.
void PairTool::record(const GnssReading &reading) const
{
    CTDSRaw &raw = m_bench.project.rawFile();
    RawRecords records = raw.records();
    records.WriteGnssOccupation({}, records.fromMetres(reading.record.antennaHeight), reading.record);
    if (const auto failure = raw.Append(records))
        CPrompt(CLoadStr(text::PairTitle)).ShowMessage(failure->text);
}
