#include "survey/control/ui/corrections.h"

#include "corrections/giver.h"
#include "corrections/rawfiles.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/notes/recordwords.h"
#include "job/points/pointstore.h"
#include "job/replay/projectpositionconverter.h"
#include "project/baserecords.h"
#include "project/editmark.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/workbench.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_control.h"
#include "uikit/ui/controls/passingnotice.h"

#include <QSet>

/// Points that lay elsewhere.
using FormerPlaces = QHash<QString, PntXYZ>;

void tellWhatStays(Workbench &bench, const QString &title, QStringList names)
{
    names.removeIf(
        [&bench](const QString &name) { return !bench.points.PointExists(bench.points.nameInRecords(name)); });
    names.removeDuplicates();
    if (!names.isEmpty())
        bench.questions.tell(title, CLoadStr(text::RecordsStay).arg(shortList(names)));
}

/// A base stands where its known point is, and what rovers measured from there goes along.
static void moveBases(Workbench &bench, const QString &title, const FormerPlaces &moved)
{
    BaseRecords records(bench.project);
    if (moved.isEmpty() || !records.mayHaveStoodOn(moved.keys()))
        return;
    QSet<int> settled; // marks
    for (bool isMoved = true; std::exchange(isMoved, false);) { // each word on a base renumbers the others
        std::vector<BaseRecords::Base> bases;
        if (records.basesOfProject(bases))
            return;
        for (auto base = bases.rbegin(); base != bases.rend() && !isMoved; ++base) {
            const auto point = bench.points.pointRecord(base->pointNow);
            const auto before = moved.constFind(base->pointNow);
            if (base->isAverage || !point || before == moved.cend() || settled.contains(base->site))
                continue;
            settled << base->site;
            if (const auto mark = records.markAfter(*base, *before, *point); mark && isDefined(mark->height))
                isMoved = correctBase(bench, title,
                    {.mark = *mark,
                        .antennaHeight = base->antennaHeight,
                        .measuredHeight = base->measuredHeight,
                        .point = point->name,
                        .isOnGrid = true,
                        .how = BaseNote::SameBase,
                        .of = base->reference});
        }
    }
}

bool changeRecords(CSetupManager &manager, const QString &title, const RawFiles &files, const Correction &correction)
{
    Workbench &bench = manager.bench();
    const CTDSRaw &raw = bench.project.rawFile();
    const auto positions = bench.project.recordedPositions();
    std::optional<Progress::Part> work(std::in_place, raw.progress());
    work->expect(std::size_t(files.lines.size()));
    const Corrected corrected = correct(raw, files.lines, correction, positions.get());
    const Consequences found = findConsequences(raw, corrected.change(), positions.get());
    const auto failure = editMarked(bench.project, [&](CTDSRaw &edited) {
        QString backup;
        return files.write(edited, corrected, recordWords::heightsOfCorrection, false, backup);
    });
    work.reset();
    if (failure) {
        bench.questions.tell(title, failure->text);
        return false;
    }
    replayRecords(manager, title, ReplayMode::RecomputeAll);
    tellWhatStays(bench, title, found.held + found.behind);
    return true;
}

void replayRecords(CSetupManager &manager, const QString &title, ReplayMode mode)
{
    Workbench &bench = manager.bench();
    CQuillmarkDoc &project = bench.project;
    const QString nextName = project.nextPointId().GetNextPointIdString();
    qsizetype changed = 0;
    FormerPlaces moved;
    const auto listening
        = QObject::connect(&bench.points, &CSvPnts::pointsChanged, &manager, [&](const std::vector<PointNews> &news) {
              for (const PointNews &point : news) {
                  const auto now = bench.points.pointRecord(point.name);
                  const bool isElsewhere = point.before && now && !isAtPlace(*point.before, *now);
                  changed += isElsewhere || !point.before || !now || point.lookChanged;
                  if (isElsewhere)
                      moved.insert(point.name, *point.before);
              }
          });
    const auto failure = project.Replay(mode);
    QObject::disconnect(listening);
    project.nextPointId().SetNextPointIdText(nextName);
    emit manager.instruments().changed();
    if (failure)
        return bench.questions.tell(title, failure->text);
    if (mode != ReplayMode::RecomputeAll)
        return;
    if (const auto &damaged = project.report().damagedRecords; !damaged.empty())
        bench.questions.tell(title, CLoadStr(text::RawPassedOver).arg(damaged.size()).arg(damaged.front().line));
    else
        PassingNotice::say(CLoadStr(text::RawRecomputed).arg(changed));
    moveBases(bench, title, moved);
}

bool correctBase(Workbench &bench, const QString &title, const BaseWord &word)
{
    BaseRecords bases(bench.project);
    BaseEffect effect;
    auto failure = bases.preview(word, effect);
    failure = failure ? failure : bases.record(word);
    if (failure) {
        bench.questions.tell(title, failure->text);
        return false;
    }
    PassingNotice::say(CLoadStr(text::BaseCorrected));
    tellWhatStays(bench, title, effect.left);
    return true;
}

bool correctPlaces(CSetupManager &manager, const QString &title, const std::vector<Pnt> &points)
{
    Workbench &bench = manager.bench();
    const CTDSRaw &raw = bench.project.rawFile();
    RawFiles files;
    const auto failure = files.read(raw);
    const auto correction = failure
        ? std::nullopt
        : correctionOfPlaces(raw, files.lines, points, bench.project.recordedPositions().get());
    if (correction)
        return changeRecords(manager, title, files, *correction);
    QStringList names;
    for (const Pnt &point : points)
        names << point.name;
    bench.questions.tell(title, failure ? failure->text : CLoadStr(text::PlaceWithoutRecord).arg(namedPoints(names)));
    return false;
}
