#include "exchange/backgrounds/designlayer.h"

#include "document/landxml.h"
#include "document/points/ownnames.h"
#include "document/roads/allroads.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/crosssectsqm.h"
#include "document/roads/roadpoints.h"
#include "drawing/ndcmodel.h"
#include "exchange/backgrounds/designdrawing.h"
#include "exchange/backgrounds/revisedparts.h"
#include "exchange/fileunit.h"
#include "exchange/newpoints.h"
#include "exchange/zeroheights.h"
#include "foundation/files/freename.h"
#include "foundation/files/wholefile.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/renamedpoint.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "text_answers.h"
#include "text_exchange.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QFileInfo>

#include <ranges>

namespace {

constexpr double sameUnit = 1e-7; // metres; the two feet differ by 6e-7
constexpr int chainColour = 64;
constexpr double shortestGap = 0.1; // curves that meet overlap by the roundings of their file

QStringList alignmentNames(const LXDocQM &design)
{
    QStringList names;
    for (const AlignmentQM *road : allRoads(design))
        names << road->getName();
    return names;
}

/// Where an alignment has no line that could be staked.
QString gapsOf(const AlignmentQM &alignment)
{
    const AlignmentGeometry line = alignment.geometry();
    if (line.isEmpty())
        return CLoadStr(text::DesignWithoutElements).arg(alignment.getName());
    const auto station
        = [&](double distance) { return stationText(alignment, line.stations().DistanceToStation(distance)); };
    QStringList gaps;
    for (const AlignmentGeometry::Gap &gap : line.gaps())
        gaps << CLoadStr(text::DesignGapStations).arg(station(gap.start), station(gap.end));
    return gaps.isEmpty() ? QString() : CLoadStr(text::DesignGaps).arg(alignment.getName(), gaps.join(u", "));
}

/// How many sections have their design in an element that is only kept for other programs.
int sectionsPassedOver(const AlignmentQM &alignment)
{
    static constexpr std::string_view designed = "DesignCrossSectSurf";
    int count = 0;
    if (const CrossSectsQM *sections = alignment.crossSects())
        for (const CrossSect *section : sections->sections())
            count += std::ranges::any_of(
                section->children(), [](const auto &child) { return child->elementName() == designed; });
    return count;
}

/// `inFile` had them. In another unit than the project's nothing can be kept that is not understood.
QString remarkOnSections(const AlignmentQM &alignment, int inFile)
{
    const int text = sectionsPassedOver(alignment) > 0 ? text::DesignSectionsPassedOver : text::DesignSectionsLeftOut;
    return inFile > 0 ? CLoadStr(text).arg(alignment.getName()).arg(inFile) : QString();
}

bool isSkewed(const CrossSect &section) { return section.hasValue_AngleSkew() && section.getAngleSkew() != 0; }

/// An offset in them is counted along the skewed line, and not square to the road.
QString remarkOnSkew(const AlignmentQM &alignment)
{
    const StationNumbers stations = alignment.stations();
    QStringList skewed;
    if (const CrossSectsQM *sections = alignment.crossSects())
        for (const CrossSect *each : sections->sections())
            if (each->hasValue_Sta() && isSkewed(*each))
                skewed << stationText(
                    alignment, stations.DistanceToStation(stations.internalToDistance(each->getSta())));
    return skewed.isEmpty() ? QString()
                            : CLoadStr(text::DesignSkewedSections).arg(alignment.getName(), shortList(skewed));
}

/// What the file has and nobody can see or stake here.
QString remarkOnUnused(const LXDocQM &file)
{
    QStringList unused;
    for (const KeptXml *kept : file.kept())
        if (kept->xml().contains("<PipeNetworks")) // in other units it stands inside an element that names them
            unused << CLoadStr(text::DesignPipes).arg(kept->xml().count("<Struct ")).arg(kept->xml().count("<Pipe "));
    const auto isCant = [](const auto &child) {
        const auto *kept = dynamic_cast<const KeptXml *>(child.get());
        return kept && kept->xml().contains("<Cant");
    };
    for (const AlignmentQM *road : allRoads(file)) {
        if (!road->Superelevation().isEmpty())
            unused << CLoadStr(text::DesignSuperelevation).arg(road->getName());
        if (std::ranges::any_of(road->children(), isCant))
            unused << CLoadStr(text::DesignCant).arg(road->getName());
    }
    return unused.isEmpty() ? QString() : CLoadStr(text::DesignUnused).arg(shortList(unused));
}

/// Where a designed profile has no elevation that could be staked.
QStringList profileGapsOf(const AlignmentQM &alignment)
{
    const StationNumbers stations = alignment.stations();
    const auto station = [&](double distance) { return stationText(alignment, stations.DistanceToStation(distance)); };
    QStringList profiles;
    for (const auto &[name, design] : alignment.namedProfiles()) {
        const ProfileGeometry profile = design->geometry();
        std::vector<double> places; // between two of them there are elevations everywhere or nowhere
        for (const ProfileGeometry::Vertex &vertex : profile.vertices())
            for (const double place : {vertex.begin(), vertex.distance, vertex.end()})
                if (isDefined(place))
                    places.push_back(place);
        std::ranges::sort(places);
        std::vector<std::pair<double, double>> missing;
        for (std::size_t i = 1; i < places.size(); ++i) {
            const double from = places[i - 1], to = places[i];
            if (isDefined(profile.ElevationAtDistance((from + to) / 2)))
                continue;
            if (!missing.empty() && missing.back().second == from)
                missing.back().second = to;
            else
                missing.emplace_back(from, to);
        }
        QStringList gaps;
        for (const auto &[from, to] : missing)
            if (to - from > shortestGap)
                gaps << CLoadStr(text::DesignGapStations).arg(station(from), station(to));
        if (!gaps.isEmpty())
            profiles << CLoadStr(text::DesignProfileGaps).arg(alignment.getName(), name, gaps.join(u", "));
    }
    return profiles;
}

/// Surfaces are shown when the surveyor asks for them: they would cover everything else.
void hideSurfaces(const LXDocQM &file)
{
    for (const Surfaces *set : file.surfaces())
        for (Surface *surface : set->surfaces())
            surface->clearBits(Object::faces | Object::edges | Object::lines);
}

QByteArray checksumOf(const QString &path)
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    if (QFile file(path); file.open(QIODevice::ReadOnly))
        hash.addData(&file);
    return hash.result().toHex();
}

/// Ends with the checksums of the design file as it was before and of the file that brought the objects, and with the
/// name of that. Neither line reads as a mark. Earlier versions have only the first checksum.
QByteArray toLines(const DesignMarks &marks, const QString &designFile, const QString &source)
{
    QByteArray lines;
    for (const quint64 mark : marks)
        lines += QByteArray::number(mark, 16) + '\n';
    return lines + checksumOf(designFile) + ' ' + checksumOf(source) + '\n' + source.toUtf8();
}

QList<QByteArray> readLines(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll().split('\n') : QList<QByteArray>();
}

/// Of the design file, and of the one that was taken over.
std::pair<QByteArray, QByteArray> checksumsIn(const QList<QByteArray> &lines)
{
    const QList<QByteArray> both = lines.value(lines.size() - 2).split(' ');
    return {both.value(0), both.value(1)};
}

DesignMarks readMarks(const QString &path)
{
    DesignMarks marks;
    for (const QByteArray &line : readLines(path))
        marks.insert(line.toULongLong(nullptr, 16));
    return marks;
}

/// What stays when another file comes, and goes only when the layer is deleted, has its mark inverted.
DesignMarks inverted(const DesignMarks &marks)
{
    DesignMarks all;
    for (const quint64 mark : marks)
        all.insert(~mark);
    return all;
}

/// A point that was stored from an earlier version is staked at its old place.
void findMovedPoints(const Element &sets, const CSvPnts &points, QStringList &moved)
{
    constexpr double samePlace = 0.0005; // files have three decimals
    const auto differ = [](double a, double b) { return std::abs(a - b) > samePlace; }; // not where one is missing
    for (const CgPoints *set : sets.childList<CgPoints>()) {
        findMovedPoints(*set, points, moved);
        for (const CgPoint *point : set->points()) {
            const auto ours = points.pointRecord(point->getName());
            if (ours
                && (differ(ours->x, point->getEasting()) || differ(ours->y, point->getNorthing())
                    || differ(ours->z, point->getElevation())))
                moved << ours->name;
        }
    }
}

void eachPoint(const Element &sets, const std::function<void(CgPoint &)> &take)
{
    for (CgPoints *set : sets.childList<CgPoints>()) {
        eachPoint(*set, take);
        for (CgPoint *point : set->points())
            take(*point);
    }
}

/// Survey points may have moved while a road that runs through them was away.
void measureMovedRoads(const LXDocQM &design)
{
    for (AlignmentQM *road : allRoads(design))
        if (!surveyPointsOf(*road).isEmpty() && lostPointOf(*road).isEmpty())
            measureAnew(*road);
}

double numberOf(const QString &text)
{
    bool isNumber = false;
    const double value = text.toDouble(&isNumber);
    return isNumber && std::isfinite(value) ? value : undefined;
}

} // namespace

DesignLayer::DesignLayer(CQuillmarkDoc &project, NDCModel &model, JobQuestions &questions)
    : m_project(project),
      m_model(model),
      m_questions(questions),
      m_lineWork(model.scene().segment(project.design().segmentKey(), QStringLiteral("Design lines")))
{
    m_rules.units = &project.job().units;
    model.scene().attributes(m_lineWork).colour(scene::Geometry, chainColour);
}

QString DesignLayer::marksFile() const { return m_project.MakeProjectPath(QStringLiteral("_landxml.lst")); }

QString DesignLayer::replacedFile() const { return m_project.MakeProjectPath(QStringLiteral("_replaced.xml")); }

bool DesignLayer::isBroughtIn() const { return QFile::exists(marksFile()); }

bool DesignLayer::isDesignWritten() const
{
    return isBroughtIn() && checksumsIn(readLines(marksFile())).first != checksumOf(m_project.design().designFile());
}

bool DesignLayer::findsRevision(const QString &path) const
{
    QList<QByteArray> lines = readLines(marksFile());
    const auto [ofDesign, ofSource] = checksumsIn(lines);
    const QByteArray now = QFileInfo(path).isFile() ? checksumOf(path) : ofSource;
    if (ofSource.isEmpty() || now == ofSource)
        return false;
    lines[lines.size() - 2] = ofDesign + ' ' + now;
    std::ignore = writeWholeFile(marksFile(), lines.join('\n')); // else it is found again the next time
    return true;
}

QString DesignLayer::source() const
{
    return isDesignWritten() ? QString::fromUtf8(readLines(marksFile()).constLast()) : QString();
}

QString DesignLayer::findUnlisted() const
{
    if (!isBroughtIn())
        return {};
    if (isDesignWritten())
        return source().isEmpty() ? m_project.MakeProjectPath(QStringLiteral("_landxml.xml")) : source();
    QFile::remove(marksFile());
    QFile::remove(replacedFile()); // the design still has all of it
    return {};
}

/// Which of the two feet a file names is often left to its program, whatever the numbers are. Converted, those of a
/// state's grid would lie some feet off.
bool DesignLayer::settleFeet(Units &theirs, const Units &ours) const
{
    const auto inFeet = [](const Units &units) {
        auto *imperial = dynamic_cast<Imperial *>(units.getSelectedUnits());
        const int unit = imperial && imperial->hasValue_LinearUnit() ? imperial->getLinearUnit() : -1;
        return unit == EnumImpLinear::foot || unit == EnumImpLinear::USSurveyFoot ? imperial : nullptr;
    };
    Imperial *said = inFeet(theirs);
    const Imperial *own = inFeet(ours);
    if (!said || !own)
        return false;
    if (m_questions.askToDo(CLoadStr(text::LayersTitle),
            CLoadStr(text::DesignInOtherFeet).arg(theirs.getLinearLongDesc(), ours.getLinearLongDesc()),
            {text::AnswerAsTheyStand, text::AnswerConvert}))
        said->setLinearUnit(own->getLinearUnit());
    return true;
}

bool DesignLayer::acceptsUnits(const LXDocQM &file) const
{
    Units *theirs = file.units().first();
    const Units *ours = m_project.design().units().first();
    if (!theirs || !ours || std::abs(theirs->getLinearScale() - ours->getLinearScale()) <= sameUnit
        || settleFeet(*theirs, *ours))
        return true;
    return m_questions.askToDo(CLoadStr(text::LayersTitle),
        CLoadStr(text::DesignUnitsDiffer).arg(theirs->getLinearLongDesc(), ours->getLinearLongDesc()),
        {text::AnswerGoOn, text::AnswerCancel});
}

void DesignLayer::settleZeroHeights(const LXDocQM &file) const
{
    ZeroHeights heights;
    eachPoint(file.cgPoints(), [&heights](const CgPoint &point) { heights.add(point.getElevation()); });
    if (heights.areMissing(m_questions, CLoadStr(text::LayersTitle)))
        eachPoint(file.cgPoints(), [](CgPoint &point) {
            if (point.getElevation() == 0)
                point.setElevation(undefined);
        });
}

/// From the file's unit of length to the project's. Only a file of measured points comes without one.
double DesignLayer::factorOf(const LXDocQM &file, const QString &path) const
{
    const Units *theirs = file.units().first(), *ours = m_project.design().units().first();
    if (theirs && ours)
        return theirs->getLinearScale() / ours->getLinearScale();
    const CSurveyUtility &units = m_project.job().units;
    const QString title = CLoadStr(text::LayersTitle), name = QFileInfo(path).fileName();
    return units.ConvertDistance(1, askForUnit(units, m_questions, title, name, true), unit::Display);
}

ExchangeOutcome DesignLayer::bringIn(const QString &path, bool storesPoints, const ExchangeProgress &progress)
{
    return take(path, storesPoints, false, progress);
}

ExchangeOutcome DesignLayer::replaceBy(const QString &path, const ExchangeProgress &progress)
{
    return take(path, true, true, progress);
}

ExchangeOutcome DesignLayer::take(
    const QString &path, bool storesPoints, bool replacesLayer, const ExchangeProgress &progress)
{
    if (const auto failure = m_project.rawFile().findAgain()) // another card may hold a project of that name
        return ExchangeOutcome::failed(*failure);
    bool isCancelled = false;
    LandXML reader([&](int percent) { return !(isCancelled = progress && !progress(percent)); });
    if (const auto failure = reader.ParseFile(path))
        return isCancelled ? ExchangeOutcome::cancelled() : ExchangeOutcome::failed(*failure);
    LXDocQM &file = *reader.document(), &design = m_project.design();
    if (!acceptsUnits(file))
        return ExchangeOutcome::cancelled();
    settleZeroHeights(file);
    hideSurfaces(file);
    const QStringList alignments = alignmentNames(file);
    QHash<QString, int> passedOver;
    for (const AlignmentQM *road : allRoads(file))
        passedOver.insert(road->getName(), sectionsPassedOver(*road));
    const QString unused = remarkOnUnused(file);
    const double toOurs = storesPoints ? factorOf(file, path) : 1;

    QByteArray earlier;
    std::vector<RoadRenaming> roadNames;
    std::vector<NamedRoad> formerRoads = namedRoads(design);
    if (replacesLayer) {
        if (const auto failure = takeAway(readMarks(marksFile()), roadNames))
            return ExchangeOutcome::failed(*failure);
        for (const auto &[gone, back] : roadNames)
            std::ranges::replace(formerRoads | std::views::transform(&NamedRoad::name), gone, back);
        if (QFile saved(design.designFile()); saved.open(QIODevice::ReadOnly))
            earlier = saved.readAll();
    }
    design.adaptUnits(file);
    bindToOwnPoints(file, design);
    const QHash<QString, QString> newNames = leaveNamesTo(file, design);
    QStringList movedPoints;
    findMovedPoints(file.cgPoints(), m_project.points(), movedPoints);
    const std::vector<RoadRenaming> renamed = renamedIn(file, std::move(formerRoads));
    std::ranges::copy(renamed, std::back_inserter(roadNames));
    std::optional<RevisedParts> revised(std::in_place, file, design, readMarks(marksFile()), renamed);
    const DesignMarks before = marksOf(design);
    QStringList sameNames = takeRevised(*revised);
    sameNames << design.take(reader.takeDocument());
    const DesignMarks present = marksOf(design), brought = DesignMarks(present).subtract(before);
    ExchangeOutcome outcome;
    if (auto failure
        = keep(path, brought, storesPoints ? std::optional(toOurs) : std::nullopt, *revised, outcome.remarks)) {
        takeNamesBack(design, newNames);
        if (const auto notRestored = replacesLayer ? restoreDesign(earlier) : std::nullopt)
            failure->text += u'\n' + notRestored->text;
        return ExchangeOutcome::failed(*failure);
    }
    if (replacesLayer)
        forgetEarlier(*revised, present);
    if (!revised->turnedRound().isEmpty())
        outcome.remarks << CLoadStr(text::DesignRoadsTurned).arg(shortList(revised->turnedRound()));
    if (!revised->besideOffice().isEmpty())
        outcome.remarks << CLoadStr(text::DesignProfilesBeside).arg(shortList(revised->besideOffice()));
    revised.reset(); // the old roads leave the map
    QStringList renamedPoints;
    for (const auto &[name, newName] : newNames.asKeyValueRange())
        renamedPoints << CLoadStr(text::ExchangeNameChange).arg(name, newName);
    if (!renamedPoints.isEmpty())
        outcome.remarks << CLoadStr(text::DesignPointsRenamed).arg(shortList(renamedPoints));
    if (!movedPoints.isEmpty())
        outcome.remarks << CLoadStr(text::DesignPointsElsewhere).arg(shortList(movedPoints));
    if (!sameNames.isEmpty())
        outcome.remarks << CLoadStr(text::DesignSameNames).arg(shortList(sameNames));
    m_takenRoads.clear();
    for (const QString &name : alignments)
        if (const AlignmentQM *alignment = design.FindAlignment(name)) {
            if (!sameNames.contains(name))
                m_takenRoads << name;
            outcome.remark(gapsOf(*alignment));
            outcome.remarks << profileGapsOf(*alignment);
            outcome.remark(remarkOnSections(*alignment, passedOver.value(name)));
            outcome.remark(remarkOnSkew(*alignment));
        }
    outcome.remark(unused);
    draw();
    emit m_project.roadsRenamed(roadNames);
    emit m_project.designChanged();
    return outcome;
}

std::vector<RoadRenaming> DesignLayer::renamedIn(const LXDocQM &file, std::vector<NamedRoad> former) const
{
    constexpr double farthestMetres = 10;
    const double farthest = m_project.job().units.ConvertDistance(farthestMetres, unit::Metre, unit::Display);
    std::vector<NamedRoad> added = namedRoads(file);
    const auto isIn = [](const std::vector<NamedRoad> &roads, const NamedRoad &road) {
        return std::ranges::find(roads, road.name, &NamedRoad::name) != roads.end();
    };
    std::vector<NamedRoad> gone;
    std::ranges::copy_if(former, std::back_inserter(gone), [&](const NamedRoad &road) { return !isIn(added, road); });
    std::erase_if(added, [&](const NamedRoad &road) { return isIn(former, road); });
    std::vector<RoadRenaming> renamed = findRenamedRoads(gone, added, farthest);
    std::erase_if(renamed, [&](const RoadRenaming &names) { return !m_project.design().FindAlignment(names.first); });
    QStringList roads;
    for (const auto &[name, newName] : renamed)
        roads << CLoadStr(text::DesignRoadNewName).arg(newName, name);
    if (roads.isEmpty()
        || !m_questions.askToDo(CLoadStr(text::LayersTitle), CLoadStr(text::DesignRoadsRenamed).arg(shortList(roads)),
            {text::AnswerReplace, text::AnswerKeepBoth}))
        return {};
    return renamed;
}

QStringList DesignLayer::takeRevised(RevisedParts &revised) const
{
    using Kind = RevisedParts::Kind;
    const std::pair<std::vector<Kind>, int> questions[]
        = {{{Kind::Roads}, text::DesignRoadsRevised}, {{Kind::Templates}, text::DesignTemplatesRevised},
            {{Kind::Points, Kind::Lines, Kind::Parcels, Kind::Surfaces, Kind::Roadways}, text::DesignPartsRevised}};
    revised.takeRenamed();
    QStringList left;
    for (const auto &[kinds, question] : questions) {
        QStringList names;
        for (const Kind kind : kinds)
            names << revised.names(kind);
        const bool isReplaced = !names.isEmpty()
            && m_questions.askToDo(CLoadStr(text::LayersTitle), CLoadStr(question).arg(shortList(names)),
                {text::AnswerReplace, text::AnswerKeep});
        for (const Kind kind : kinds)
            isReplaced ? revised.takeOver(kind) : revised.leave(kind);
        if (!isReplaced)
            left << names;
    }
    revised.joinSets();
    return left;
}

std::optional<Failure> DesignLayer::keep(const QString &path, const DesignMarks &brought,
    std::optional<double> pointFactor, RevisedParts &revised, QStringList &remarks)
{
    LXDocQM &design = m_project.design();
    const bool hasEarlier = isBroughtIn(); // its layer may have been lost by a power cut
    if (!hasEarlier)
        QFile::remove(replacedFile()); // from an import that was cut off
    auto failure = revised.keepReplaced(replacedFile());
    // Before the design: should the power fail in between, what was replaced is not taken for a leftover.
    const DesignMarks staying = revised.staying(),
                      marks = readMarks(marksFile()).unite(brought).subtract(staying).unite(inverted(staying));
    if (!failure)
        failure = writeWholeFile(marksFile(), toLines(marks, design.designFile(), path));
    bool isSaved = false;
    if (!failure) {
        failure = design.SaveDesign();
        isSaved = !failure;
    }
    if (!failure && pointFactor)
        failure = storeHexagonPoints(*pointFactor, remarks);
    if (!failure)
        return std::nullopt;
    revised.takeBack();
    removeMarked(design, brought);
    if (!hasEarlier)
        QFile::remove(marksFile());
    if (const auto notRestored = isSaved ? design.SaveDesign() : std::nullopt)
        failure->text += u'\n' + notRestored->text;
    return failure;
}

std::optional<Failure> DesignLayer::storeHexagonPoints(double factor, QStringList &remarks)
{
    const CHexPointCollection &found = m_project.design().hexPoints();
    NewPoints points(m_project);
    for (unsigned i = 0; i < found.GetCount(); ++i) {
        const CHexPoint &read = *found.GetAt(i);
        Pnt point(factor * numberOf(read.GetEasting()), factor * numberOf(read.GetNorthing()),
            factor * numberOf(read.GetHeightO()));
        point.code = read.GetCode();
        if (crds_xyDefined(point))
            points.add(point, PointOrigin::imported(EnumSurveyRoleType::userEnteredPoint));
    }
    if (auto failure = points.store())
        return failure;
    if (found.GetCount())
        remarks << CLoadStr(text::DesignPointsStored).arg(points.count()).arg(found.GetCount());
    return std::nullopt;
}

DesignMarks DesignLayer::marksOfLayer() const
{
    const DesignMarks marks = readMarks(marksFile());
    return DesignMarks(marks).unite(inverted(marks));
}

QStringList DesignLayer::replacedParts() const
{
    return ReplacedParts(replacedFile(), m_project.design(), marksOfLayer()).names();
}

/// Takes the layer out of the design, but not out of the design's file.
std::optional<Failure> DesignLayer::takeAway(const DesignMarks &brought, std::vector<RoadRenaming> &renamed)
{
    // What cannot be written would be gone from the map until the project is opened again.
    if (auto failure = m_project.design().SaveDesign())
        return failure;
    ReplacedParts replaced(replacedFile(), m_project.design(), brought);
    if (replaced.failure()) {
        // It stays under another name, so that the next attempt gets by without it.
        QFile::rename(replacedFile(), freeNameForDamaged(replacedFile()));
        return replaced.failure();
    }
    renamed = replaced.comeBack();
    removeMarked(m_project.design(), brought);
    measureMovedRoads(m_project.design());
    return std::nullopt;
}

/// What came back with the earlier layer may be changed here, and must not come back once more; and what went may be
/// made here again.
void DesignLayer::forgetEarlier(const RevisedParts &revised, const DesignMarks &present) const
{
    const DesignMarks known = DesignMarks(present).unite(inverted(revised.staying()));
    const QString stillReplaced = replacedFile() + QStringLiteral(".new");
    QFile::remove(stillReplaced);
    if (!revised.keepReplaced(stillReplaced)) {
        if (!QFile::exists(stillReplaced))
            QFile::remove(replacedFile());
        else
            std::rename(QFile::encodeName(stillReplaced).constData(), QFile::encodeName(replacedFile()).constData());
    }
    QList<QByteArray> lines = readLines(marksFile());
    const QList<QByteArray> ending = lines.mid(lines.size() - 2); // not marks
    lines.resize(lines.size() - 2);
    lines.removeIf([&](const QByteArray &line) { return !known.contains(line.toULongLong(nullptr, 16)); });
    std::ignore = writeWholeFile(marksFile(), (lines + ending).join('\n'));
}

/// As it was before its layer was taken away.
std::optional<Failure> DesignLayer::restoreDesign(const QByteArray &xml)
{
    LXDocQM &design = m_project.design();
    LandXML reader;
    QBuffer saved;
    saved.setData(xml);
    saved.open(QIODevice::ReadOnly);
    if (auto failure = reader.Parse(saved, QFileInfo(design.designFile()).fileName()))
        return failure;
    removeMarked(design, marksOf(design));
    design.take(reader.takeDocument());
    draw();
    emit m_project.designChanged();
    return writeWholeFile(design.designFile(), xml);
}

std::optional<Failure> DesignLayer::remove()
{
    std::vector<RoadRenaming> renamed;
    if (auto failure = takeAway(marksOfLayer(), renamed))
        return failure;
    draw();
    emit m_project.roadsRenamed(renamed);
    emit m_project.designChanged();
    auto failure = m_project.design().SaveDesign();
    if (!failure) {
        QFile::remove(marksFile());
        QFile::remove(replacedFile());
    }
    return failure;
}

std::optional<Failure> DesignLayer::followPoints(const std::vector<PointNews> &news) const
{
    std::vector<std::pair<QString, QString>> names;
    eachRenamed(news, [&names](const QString &from, const QString &to) { names.emplace_back(from, to); });
    return names.empty() || !QFile::exists(replacedFile()) ? std::nullopt
                                                           : renamePointsOfReplaced(replacedFile(), names);
}

void DesignLayer::draw() { drawDesign(m_project.design(), m_model, m_lineWork, m_rules); }

Object *DesignLayer::objectOf(Collection collection) const
{
    const LXDocQM &design = m_project.design();
    Object *const objects[] = {&design.cgPoints(), nullptr, &design.alignments(), &design.parcels()};
    return objects[collection];
}

scene::Key DesignLayer::segmentOf(Collection collection) const
{
    const Object *object = objectOf(collection);
    return object ? object->segmentKey() : m_lineWork;
}

void DesignLayer::setShown(Collection collection, bool isShown)
{
    if (Object *object = objectOf(collection))
        isShown ? object->setVisible() : object->resetVisible();
    else
        m_model.scene().attributes(m_lineWork).isHidden = !isShown;
}
