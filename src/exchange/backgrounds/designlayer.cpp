#include "exchange/backgrounds/designlayer.h"

#include "document/landxml.h"
#include "document/lxdocqm.h"
#include "document/points/ownnames.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/crosssectsqm.h"
#include "drawing/ndcmodel.h"
#include "exchange/backgrounds/designdrawing.h"
#include "exchange/contents.h"
#include "exchange/newpoints.h"
#include "foundation/files/wholefile.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "text_answers.h"
#include "text_exchange.h"
#include "text_shell.h"

#include <QBuffer>
#include <QFileInfo>

namespace {

// In metres. The two kinds of feet differ by less, and many programs state either without being asked.
constexpr double sameUnit = 1e-6;
constexpr int chainColour = 64;

QStringList alignmentNames(const LXDocQM &design)
{
    QStringList names;
    for (const AlignmentQM *road : allRoads(design))
        names << road->getName();
    return names;
}

/// Returns a remark on the stations at which an alignment has no line to stake out; empty if there are none.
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

/// Returns the number of cross sections whose design is in an element that is only kept for other programs.
int skippedSections(const AlignmentQM &alignment)
{
    static constexpr std::string_view designed = "DesignCrossSectSurf";
    int count = 0;
    if (const CrossSectsQM *sections = alignment.crossSects())
        for (const CrossSect *section : sections->sections())
            count += std::ranges::any_of(
                section->children(), [](const auto &child) { return child->elementName() == designed; });
    return count;
}

/// Returns whether the alignment has skewed cross sections. Their offsets are measured along the skewed line, but this
/// program measures offsets perpendicular to the road.
bool hasSkewedSections(const AlignmentQM &alignment)
{
    if (const CrossSectsQM *sections = alignment.crossSects())
        for (const CrossSect *section : sections->sections())
            if (section->hasValue_AngleSkew() && section->getAngleSkew() != 0)
                return true;
    return false;
}

/// Returns remarks on the parts of a road that this program can neither show nor stake out.
QStringList unusedOf(const AlignmentQM &road)
{
    const auto isCant = [](const auto &child) {
        const auto *kept = dynamic_cast<const KeptXml *>(child.get());
        return kept && kept->xml().contains("<Cant");
    };
    QStringList unused;
    if (const int sections = skippedSections(road))
        unused << CLoadStr(text::DesignSections).arg(road.getName()).arg(sections);
    if (hasSkewedSections(road))
        unused << CLoadStr(text::DesignSkew).arg(road.getName());
    if (!road.Superelevation().isEmpty())
        unused << CLoadStr(text::DesignSuperelevation).arg(road.getName());
    if (std::ranges::any_of(road.children(), isCant))
        unused << CLoadStr(text::DesignCant).arg(road.getName());
    return unused;
}

QString remarkOnUnused(const LXDocQM &file)
{
    QStringList unused;
    for (const KeptXml *kept : file.kept())
        // This is not startsWith(), because if the file has other units, the element is inside one that states them.
        if (kept->xml().contains("<PipeNetworks"))
            unused << CLoadStr(text::DesignPipes).arg(kept->xml().count("<Struct ")).arg(kept->xml().count("<Pipe "));
    for (const AlignmentQM *road : allRoads(file))
        unused << unusedOf(*road);
    return unused.isEmpty() ? QString() : CLoadStr(text::DesignUnused).arg(shortList(unused));
}

QString contentsOf(const LXDocQM &file, const JobState &job)
{
    int surfaces = 0, parcels = 0, points = 0, lines = 0;
    for (const Surfaces *set : file.surfaces())
        for (const Surface *surface : set->surfaces())
            surfaces += surface->holdsSurveyLines() ? 0 : 1;
    for (const ParcelsQM *set : file.parcels())
        parcels += int(set->parcels().size());
    for (const CgPoints *set : file.cgPoints())
        points += int(set->points().size());
    visitAll(file.planFeatures(), [&lines](const Object &object) { lines += object.kind() == kindCoordGeom; });
    return contentsText(job,
        {{text::ExchangeRoads, int(allRoads(file).size())}, {text::ExchangeSurfaces, surfaces},
            {text::ExchangeParcels, parcels}, {text::ExchangeLines, lines}, {text::ExchangePoints, points}});
}

/// Hides all surfaces, which would cover everything else, until the surveyor shows them.
void hideSurfaces(const LXDocQM &file)
{
    for (const Surfaces *set : file.surfaces())
        for (Surface *surface : set->surfaces())
            surface->clearBits(Object::faces | Object::edges | Object::lines);
}

QByteArray contentOf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// Returns the content of the list of marks. The last line is the path of the imported file, which readMarks() does not
/// take for a mark.
QByteArray toLines(const DesignMarks &marks, const QString &source)
{
    QByteArray lines;
    for (const quint64 mark : marks)
        lines += QByteArray::number(mark, 16) + '\n';
    return lines + source.toUtf8();
}

DesignMarks readMarks(const QString &path)
{
    DesignMarks marks;
    for (const QByteArray &line : contentOf(path).split('\n'))
        marks.insert(line.toULongLong(nullptr, 16));
    return marks;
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

bool DesignLayer::hasImportedFile() const { return QFile::exists(marksFile()); }

QString DesignLayer::source() const { return QString::fromUtf8(contentOf(marksFile()).split('\n').last()); }

bool DesignLayer::acceptsUnits(const LXDocQM &file, QString &remark) const
{
    Units *theirs = file.units().first();
    const Units *ours = m_project.design().units().first();
    if (!theirs || !ours)
        return true;
    if (std::abs(theirs->getLinearScale() - ours->getLinearScale()) > sameUnit)
        return m_questions.confirmAction(CLoadStr(text::MenuImportLandXml),
            CLoadStr(text::DesignUnitsDiffer).arg(theirs->getLinearLongDesc(), ours->getLinearLongDesc()),
            {text::AnswerGoOn, text::AnswerCancel});
    const auto said = dynamic_cast<Imperial *>(theirs->getSelectedUnits());
    const auto own = dynamic_cast<const Imperial *>(ours->getSelectedUnits());
    if (said && own && said->getLinearUnit() != own->getLinearUnit()) {
        remark = CLoadStr(text::FileUnitNotTaken).arg(theirs->getLinearLongDesc(), ours->getLinearLongDesc());
        said->setLinearUnit(own->getLinearUnit());
    }
    return true;
}

/// Returns the factor from the file's length unit to the project's. A file without a unit has only measured points, in
/// metres.
double DesignLayer::factorOf(const LXDocQM &file) const
{
    const Units *theirs = file.units().first(), *ours = m_project.design().units().first();
    return theirs && ours ? theirs->getLinearScale() / ours->getLinearScale() : m_project.job().units.fromMetres(1);
}

ExchangeOutcome DesignLayer::importFile(const QString &path, bool storesPoints, const PercentCallback &progress)
{
    // The memory card may be another one, with a project of the same name.
    if (const auto failure = m_project.rawFile().reopenIfReplaced())
        return ExchangeOutcome::failed(*failure);
    bool isCancelled = false;
    LandXML reader([&](int percent) { return !(isCancelled = progress && !progress(percent)); });
    if (const auto failure = reader.ParseFile(path))
        return isCancelled ? ExchangeOutcome::cancelled() : ExchangeOutcome::failed(*failure);
    LXDocQM &file = *reader.document(), &design = m_project.design();
    QString aboutUnit;
    if (!acceptsUnits(file, aboutUnit))
        return ExchangeOutcome::cancelled();
    hideSurfaces(file);
    QStringList renamedRoads;
    for (const auto &[name, newName] : numberRepeatedRoads(file, &design))
        renamedRoads << CLoadStr(text::ExchangeNameChange).arg(name, newName);
    const QStringList alignments = alignmentNames(file);
    ExchangeOutcome outcome{.remarks = {contentsOf(file, m_project.job())}};
    outcome.remark(aboutUnit);
    if (!renamedRoads.isEmpty())
        outcome.remark(CLoadStr(text::ExchangeNamesChanged).arg(shortList(renamedRoads)));
    outcome.remark(remarkOnUnused(file));
    if (!file.unreadElevations.isEmpty())
        outcome.remark(CLoadStr(text::DesignElevationsUnread).arg(shortList(file.unreadElevations)));
    const double toOurs = factorOf(file);

    // If a later step fails, the design is restored from this file, so the file must be up to date.
    if (const auto failure = design.SaveDesign())
        return ExchangeOutcome::failed(*failure);
    const QByteArray earlier = contentOf(design.designFile());
    design.adaptUnits(file);
    bindToOwnPoints(file, design);
    const QHash<QString, QString> newNames = renameConflictingPoints(file, design);
    const DesignMarks before = marksOf(design);
    const QStringList sameNames = design.take(reader.takeDocument());
    // The marks are written before the design. If the power fails in between, the imported objects are not taken for
    // work done in the field.
    auto failure = writeWholeFile(marksFile(), toLines(marksOf(design).subtract(before), path));
    if (!failure)
        failure = design.SaveDesign();
    if (!failure && storesPoints)
        failure = storeHexagonPoints(toOurs, outcome.remarks);
    if (failure) {
        QFile::remove(marksFile());
        if (const auto notRestored = restoreDesign(earlier))
            failure->text += u'\n' + notRestored->text;
        return ExchangeOutcome::failed(*failure);
    }
    QStringList renamedPoints;
    for (const auto &[name, newName] : newNames.asKeyValueRange())
        renamedPoints << CLoadStr(text::ExchangeNameChange).arg(name, newName);
    if (!renamedPoints.isEmpty())
        outcome.remarks << CLoadStr(text::DesignPointsRenamed).arg(shortList(renamedPoints));
    if (!sameNames.isEmpty())
        outcome.remarks << CLoadStr(text::DesignSameNames).arg(shortList(sameNames));
    for (const QString &name : alignments)
        if (const AlignmentQM *alignment = design.FindAlignment(name))
            outcome.remark(gapsOf(*alignment));
    draw();
    emit m_project.designChanged();
    return outcome;
}

std::optional<Failure> DesignLayer::storeHexagonPoints(double factor, QStringList &remarks)
{
    const CHexPointCollection &found = m_project.design().hexPoints();
    const PointOrigin origin = PointOrigin::imported(EnumSurveyRoleType::userEnteredPoint);
    NewPoints points(m_project);
    std::vector<Pnt> others; // whose names are taken
    for (unsigned i = 0; i < found.GetCount(); ++i) {
        const CHexPoint &read = *found.GetAt(i);
        Pnt point(factor * numberOf(read.GetEasting()), factor * numberOf(read.GetNorthing()),
            factor * numberOf(read.GetHeightO()));
        point.name = read.GetUniqueID();
        point.code = read.GetCode();
        if (crds_xyDefined(point) && !points.keep(point, origin))
            others.push_back(point);
    }
    QStringList renamed;
    for (const Pnt &point : others)
        renamed << CLoadStr(text::ExchangeNameChange).arg(point.name, points.add(point, origin).name);
    if (auto failure = points.store())
        return failure;
    if (found.GetCount())
        remarks << CLoadStr(text::DesignPointsStored).arg(points.count()).arg(found.GetCount());
    if (!renamed.isEmpty())
        remarks << CLoadStr(text::ExchangeNamesChanged).arg(shortList(renamed));
    return std::nullopt;
}

/// Restores the design as it was before an import, from the content of its file.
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

QStringList DesignLayer::namesOfFieldWork() const { return unmarked(m_project.design(), readMarks(marksFile())); }

std::optional<Failure> DesignLayer::remove()
{
    LXDocQM &design = m_project.design();
    // If the design cannot be saved, nothing is deleted. Otherwise the objects would vanish from the map, but come back
    // when the project is opened again.
    if (auto failure = design.SaveDesign())
        return failure;
    removeMarked(design, readMarks(marksFile()));
    draw();
    emit m_project.designChanged();
    auto failure = design.SaveDesign();
    if (!failure)
        QFile::remove(marksFile());
    return failure;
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
