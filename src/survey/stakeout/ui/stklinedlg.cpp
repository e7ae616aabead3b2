#include "survey/stakeout/ui/stklinedlg.h"

#include "job/jobstate.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "text_stakeout.h"
#include "text_stakeout_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "units/shownunits.h"

#include <QLabel>

namespace {

/// Returns the name of a line for the cut sheet, such as "KERB 12-15". A line of a drawing is named after its layer.
QString nameOfLine(const Path &path)
{
    const Pnt &from = path.vertices.front().point, &to = path.vertices.back().point;
    return from.name.isEmpty() || to.name.isEmpty() ? from.code
                                                    : QString(from.code + u' ' + from.name + u'-' + to.name).trimmed();
}

} // namespace

std::optional<StakeTarget> targetOnLine(const Path &path, const LineStations &stations, double scale)
{
    const auto line = StakeLine::ofPath(path, stations.start, scale);
    if (!line)
        return std::nullopt;
    auto target = stations.isToLine ? StakeTarget::ofLine(*line)
                                    : StakeTarget::onLine(*line, stations.station, stations.offset);
    if (!target)
        return target;
    target->design.code = nameOfLine(path);
    return target;
}

CStkLineDlg::CStkLineDlg(Workbench &bench, LineStations &stations) : m_bench(bench), m_stations(stations)
{
    SetTitle(CLoadStr(text::StkLineTitle));
    SetHelpPage(QStringLiteral("Stake_Line.htm"));
    m_description = form()->addNote({});
    m_description->setTextFormat(Qt::PlainText);
    addModeButtons();
    addStationFields();
    setMode(stations.isToLine);
}

void CStkLineDlg::addModeButtons()
{
    m_modes = form()->addButtons(
        {{CLoadStr(text::StkByStation), {}}, {CLoadStr(text::StkToLine), {}}, {CLoadStr(text::StkChooseLine), {}}});
    for (const bool isToLine : {false, true}) {
        m_modes[isToLine]->setCheckable(true);
        connect(m_modes[isToLine], &CBtn::clicked, this, [this, isToLine] { setMode(isToLine); });
    }
    connect(m_modes[2], &CBtn::clicked, this, [this] {
        if (readFields())
            EndDialog(ToMap);
    });
}

void CStkLineDlg::addStationFields()
{
    const CSurveyUtility &units = m_bench.units;
    m_start = addField<StationField>(*form(), CLoadStr(text::StkStartStation), units);
    m_station = addField<StationField>(*form(), CLoadStr(text::StkStation), units);
    m_offset = addField<DistanceField>(*form(), CLoadStr(text::StkOffsetRight), units);
    const QList<CBtn *> steps = form()->addButtons({{CLoadStr(text::StkStationDown), {}},
        {CLoadStr(text::StkStationUp), {}}, {CLoadStr(text::StkOffsetDown), {}}, {CLoadStr(text::StkOffsetUp), {}}});
    m_stationInterval = addField<DistanceField>(*form(), CLoadStr(text::StkStationInterval), units);
    m_offsetInterval = addField<DistanceField>(*form(), CLoadStr(text::StkOffsetInterval), units);
    m_stationPieces = {m_station, m_offset, steps[0]->parentWidget(), m_stationInterval, m_offsetInterval};

    m_start->setValue(m_stations.start);
    m_station->setValue(m_stations.station);
    m_offset->setValue(m_stations.offset);
    m_stationInterval->setValue(m_bench.settings->program.stationInterval);
    m_offsetInterval->setValue(m_bench.settings->program.offsetInterval);
    connect(steps[0], &CBtn::clicked, this, [this] { step(*m_station, *m_stationInterval, -1); });
    connect(steps[1], &CBtn::clicked, this, [this] { step(*m_station, *m_stationInterval, 1); });
    connect(steps[2], &CBtn::clicked, this, [this] { step(*m_offset, *m_offsetInterval, -1); });
    connect(steps[3], &CBtn::clicked, this, [this] { step(*m_offset, *m_offsetInterval, 1); });
    connect(m_start, &QLineEdit::textChanged, this, [this] {
        if (const auto start = m_start->value())
            m_station->setValue(*start);
    });
    setFirstField(m_station);
}

void CStkLineDlg::setMode(bool isToLine)
{
    m_modes[0]->setChecked(!isToLine);
    m_modes[1]->setChecked(isToLine);
    for (QWidget *piece : std::as_const(m_stationPieces))
        form()->setShown(piece, !isToLine);
    SetOkButton(CLoadStr(isToLine ? text::StkStakeLine : text::StkStakeStation), QStringLiteral("stake"));
}

void CStkLineDlg::SetLine(const Path &path, double scale)
{
    m_path = path;
    m_scale = scale;
    const auto line = StakeLine::ofPath(path, 0, scale);
    okButton()->setEnabled(line.has_value());
    if (!line)
        return m_description->setText(CLoadStr(text::StkNoLine));
    const QString from = path.vertices.front().point.name, to = path.vertices.back().point.name;
    const QString length = withSpacedUnits(m_bench.units.FormatDistance(line->length()));
    m_description->setText(from.isEmpty() || to.isEmpty() ? CLoadStr(text::StkLineOfLength).arg(length)
                                                          : CLoadStr(text::StkLineFromTo).arg(from, to, length));
}

void CStkLineDlg::step(TypedField &field, TypedField &interval, int sign)
{
    double value = 0, by = 0;
    if (field.readInto(value) && interval.readInto(by))
        field.setValue(value + sign * by);
}

bool CStkLineDlg::readFields()
{
    auto &settings = m_bench.settings->program;
    LineStations typed = m_stations;
    std::pair intervals(settings.stationInterval, settings.offsetInterval);
    typed.isToLine = m_modes[1]->isChecked();
    if (!m_start->readInto(typed.start))
        return false;
    if (!typed.isToLine
        && !(m_station->readInto(typed.station) && m_offset->readInto(typed.offset)
            && m_stationInterval->readInto(intervals.first) && m_offsetInterval->readInto(intervals.second)))
        return false;
    m_stations = typed;
    if (intervals != std::pair(settings.stationInterval, settings.offsetInterval)) {
        std::tie(settings.stationInterval, settings.offsetInterval) = intervals;
        m_bench.settings.save();
    }
    return true;
}

void CStkLineDlg::OnOK()
{
    if (!readFields())
        return;
    const auto target = targetOnLine(m_path, m_stations, m_scale);
    if (!target)
        return;
    m_target = *target;
    CXGDialog::OnOK();
}
