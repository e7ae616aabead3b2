#include "totalstation/ui/stationcells.h"

#include "foundation/text.h"
#include "instrument/ui/barcell.h"
#include "instrument/ui/instrumenttools.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "text_totalstation_ui.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/targets/targetwords.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/kitservices.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

#include <QVBoxLayout>

namespace {

struct LockLook {
    int text;
    StatusCell::State state;
    int sound = 0;
};

LockLook lookOf(TotalStationTools &tools)
{
    constexpr int lockedSound = 1, unlockedSound = 3, searchingSound = 5;
    const T2 &station = tools.station();
    if (!tools.instrument().isConnected())
        return {text::StationBarOff, StatusCell::Bad};
    if (tools.isTyped())
        return {text::StationBarTyped, StatusCell::Plain};
    if (!station.model().CanSearch())
        return {text::StationBarOnline, StatusCell::Good};
    if (station.state().lock == t2::Lock::Locked && !station.state().isSearching)
        return {text::StationBarLocked, StatusCell::Good, lockedSound};
    if (station.state().isSearching || station.state().lock == t2::Lock::Lost)
        return {text::StationBarLost, StatusCell::Bad, searchingSound};
    return {text::StationBarSearch, StatusCell::Caution, unlockedSound};
}

} // namespace

bool waitsForSearch(TotalStationTools &tools)
{
    return tools.isInUse() && lookOf(tools).text == text::StationBarSearch;
}

StationCells::StationCells(TotalStationTools &tools) : m_tools(&tools)
{
    m_search = new BarCell({}, [&tools] {
        if (tools.station().model().CanSearch())
            tools.OnSearch();
    });
    m_search->setAccessibleName(CLoadStr(text::StationBarSearch));
    m_track = new CBtn;
    m_track->setCheckable(true);
    m_target = new CBtn;
    m_target->setAccessibleName(CLoadStr(text::StationTarget));
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(Theme::gap);
    column->addWidget(m_search);
    column->addWidget(m_track);
    column->addWidget(m_target);
    connect(m_track, &CBtn::clicked, &tools, &TotalStationTools::OnTrack);
    connect(m_track, &CBtn::clicked, this, &StationCells::refresh);
    connect(m_target, &CBtn::clicked, &tools, &TotalStationTools::OnTarget);
    connect(&tools.station(), &T2::changed, this, &StationCells::refresh);
    connect(&tools.instruments().instruments(), &Instruments::changed, this, &StationCells::refresh);
    connect(&tools.bench().frame, &CMainFrame::becameIdle, this, &StationCells::refresh); // the units may have changed
    connect(&Theme::current(), &Theme::changed, this, &StationCells::refresh);
    refresh();
}

void StationCells::refresh()
{
    if (!m_tools)
        return;
    const Instrument &instrument = m_tools->instrument();
    const bool isFree = instrument.isConnected() && !instrument.isMeasuring();
    UpdateSearchButton();
    m_search->setEnabled(m_tools->station().state().isOpen && !instrument.isMeasuring());
    const bool tracks = m_tools->station().model().HasContinuousMeasure();
    m_track->setText(CLoadStr(tracks ? text::StationBarTrack : text::StationBarFollow));
    m_track->setChecked(m_tools->isTrackOn());
    m_track->setEnabled(isFree && !instrument.whyNotReady({}));
    m_track->setFixedHeight(m_search->sizeHint().height());
    m_target->setEnabled(isFree);
    showTarget();
}

void StationCells::UpdateSearchButton()
{
    const LockLook look = lookOf(*m_tools);
    m_search->setValue(CLoadStr(look.text), look.state);
    const int before = std::exchange(m_sound, look.sound);
    if (before && look.sound && before != look.sound)
        KitServices::current().PlaySoundEvent(look.sound);
}

void StationCells::showTarget()
{
    T2 &station = m_tools->station();
    const QString height = station.lacksTargetHeight()
        ? CLoadStr(text::StationBarNoHeight) // 0.000 would look like an entered height
        : withSpacedUnits(m_tools->bench().units.FormatDistance(station.GetTargetHeight(), false, unit::Metre));
    QStringList notes{station.model().GetEDMModeShortName(station.GetEDMModeIndex())};
    if (station.GetSight() == T2::OtherSight)
        notes = {CLoadStr(text::StationBarTemporary)};
    else if (station.state().isAtrOn)
        notes += QStringLiteral("ATR");
    notes.removeAll(QString());
    m_target->setText(height + u'\n' + (notes.isEmpty() ? CLoadStr(text::StationTarget) : notes.join(u' ')));
    if (const QString icon = iconOf(station.GetCurrentTarget(station.GetSight())); icon != m_target->iconName())
        m_target->SetIcon(icon, 24);
    m_target->setFixedHeight(m_search->sizeHint().height() + Theme::gap);
}
