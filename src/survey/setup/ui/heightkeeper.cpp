#include "survey/setup/ui/heightkeeper.h"

#include "foundation/text.h"
#include "kit/device/devicefolders.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "text_setup.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"

#include <QDir>
#include <QUuid>

static const QString group = QStringLiteral("HANDHELD");
static const QString idKey = QStringLiteral("Id");

HeightKeeper::HeightKeeper(Workbench &bench, TotalStationTools &station) : m_bench(bench), m_station(station)
{
    bench.settings.addGroups(
        this, [this](IniStore &file) { m_id = file.config_getItemValue(group, idKey); },
        [this](IniStore &file) { file.config_setItemValue(group, idKey, m_id); });
    const bool hasTargets = QFile::exists(QDir(bench.folders.data).filePath(CTargetCollection::fileName));
    if (hasTargets || m_id.isEmpty())
        return;
    m_id.clear(); // what was typed last is lost, so the projects know better
    bench.settings.write();
}

void HeightKeeper::begin(const QString &instrument)
{
    m_instrument = instrument;
    keep();
}

/// Another handheld may have another name for it.
bool HeightKeeper::isOfAnother(const QString &instrument)
{
    const auto then = readSetupHeights(m_bench.project);
    return then && then->handheld == handheld() && !then->instrument.isEmpty() && then->instrument != instrument;
}

void HeightKeeper::keep()
{
    if (m_instrument.isEmpty())
        return;
    const SetupHeights heights = inUse();
    if (readSetupHeights(m_bench.project) == heights)
        return;
    if (const auto failure = writeSetupHeights(m_bench.project, heights))
        m_bench.questions.tell(CLoadStr(text::SetupCaption), failure->text);
}

void HeightKeeper::goOn(const QString &instrument)
{
    if (const auto then = readSetupHeights(m_bench.project)) {
        const SetupHeights before = inUse();
        const bool isSameHandheld = then->handheld == before.handheld;
        const CProfileT2 &profile = m_station.station().GetProfile();
        const bool hasOneTarget = profile.CurrentBacksightIndex == profile.CurrentForesightIndex; // and one height
        if (!hasOneTarget)
            settle(T2::Backsight, then->backsight, isSameHandheld);
        settle(T2::Foresight, then->foresight, isSameHandheld);
        const TargetHeight now = inUse(T2::Foresight);
        if (!isSameHeight(now, then->foresight))
            PassingNotice::say(
                CLoadStr(text::SetupHeightStays).arg(worded(now), worded(then->foresight)), PassingNotice::Caution);
        else if (!isSameHeight(now, before.foresight))
            PassingNotice::say(CLoadStr(text::SetupHeightTaken).arg(worded(now)), PassingNotice::Caution);
    }
    begin(instrument);
}

void HeightKeeper::tellOfOtherHeight()
{
    const CTarget *target = m_station.station().GetCurrentTarget(T2::Foresight);
    if (target && target->lacksHeight()) // it has no 0.000 yet, and is asked for before its first distance
        return;
    const TargetHeight now = inUse(T2::Foresight);
    if (!isSameHeight(now, m_seen))
        PassingNotice::say(CLoadStr(text::SetupHeightOther).arg(worded(now), worded(m_seen)), PassingNotice::Caution);
}

void HeightKeeper::settle(T2::Sight sight, const TargetHeight &then, bool isSameHandheld)
{
    const TargetHeight now = inUse(sight);
    const HeightFrom from = heightFrom(isSameHandheld, then, now);
    if (from == HeightFrom::Surveyor ? wantsHeight(sight, then, now) : from == HeightFrom::Project)
        m_station.setTargetHeight(sight, m_bench.units.ConvertDistance(then.metres, unit::Metre, unit::Display));
}

bool HeightKeeper::wantsHeight(T2::Sight sight, const TargetHeight &then, const TargetHeight &now) const
{
    const int question = sight == T2::Backsight ? text::SetupBacksightHeightAsked : text::SetupHeightAsked;
    return CPrompt(CLoadStr(text::SetupTargetHeight))
               .AskYesNo(CLoadStr(question).arg(worded(then), now.target, worded(now)), 1, {},
                   CLoadStr(text::SetupHeightUse).arg(withSpacedUnits(worded(then))),
                   CLoadStr(text::SetupHeightKeep).arg(withSpacedUnits(worded(now))))
        == 1;
}

QString HeightKeeper::worded(const TargetHeight &height) const
{
    return m_bench.units.FormatDistance(height.metres, false, unit::Metre);
}

QString HeightKeeper::handheld()
{
    if (m_id.isEmpty()) {
        m_id = QUuid::createUuid().toString(QUuid::WithoutBraces);
        m_station.saveTargets(m_station.station().targets());
        m_bench.settings.write();
    }
    return handheldName(m_id);
}

TargetHeight HeightKeeper::inUse(T2::Sight sight)
{
    const CTarget *target = m_station.station().GetCurrentTarget(sight);
    return target ? TargetHeight{target->GetName(), target->GetHeight()} : TargetHeight();
}

SetupHeights HeightKeeper::inUse() { return {handheld(), inUse(T2::Foresight), inUse(T2::Backsight), m_instrument}; }
