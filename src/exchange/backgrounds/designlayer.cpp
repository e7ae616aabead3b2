#include "exchange/backgrounds/designlayer.h"

#include "document/landxml.h"
#include "document/points/ownnames.h"
#include "document/roads/allroads.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/crosssectsqm.h"
#include "drawing/ndcmodel.h"
#include "exchange/backgrounds/designdrawing.h"
#include "exchange/newpoints.h"
#include "foundation/files/wholefile.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "text_answers.h"
#include "text_exchange.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QFileInfo>

namespace {

constexpr double sameUnit = 1e-6; // metres; the two feet differ by less, and many programs name either unasked
constexpr int chainColour = 64;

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

/// Surfaces are shown when the surveyor asks for them: they would cover everything else.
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

QByteArray checksumOf(const QString &path)
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    if (QFile file(path); file.open(QIODevice::ReadOnly))
        hash.addData(&file);
    return hash.result().toHex();
}

/// Ends with the checksum of the design file as it was before, and with the name of the file that brought the objects.
/// Neither line reads as a mark.
QByteArray toLines(const DesignMarks &marks, const QByteArray &designBefore, const QString &source)
{
    QByteArray lines;
    for (const quint64 mark : marks)
        lines += QByteArray::number(mark, 16) + '\n';
    return lines + designBefore + '\n' + source.toUtf8();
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

bool DesignLayer::isBroughtIn() const { return QFile::exists(marksFile()); }

QString DesignLayer::settleSource(const QString &listed) const
{
    const QList<QByteArray> lines = contentOf(marksFile()).split('\n');
    if (lines.size() < 2)
        return {};
    const QByteArray designBefore = lines[lines.size() - 2].split(' ').first(); // earlier versions have one more
    if (designBefore != checksumOf(m_project.design().designFile()))
        return QString::fromUtf8(lines.last());
    if (listed.isEmpty())
        QFile::remove(marksFile());
    else
        std::ignore = writeWholeFile(marksFile(), toLines(readMarks(marksFile()), {}, listed));
    return {};
}

bool DesignLayer::acceptsUnits(const LXDocQM &file) const
{
    Units *theirs = file.units().first();
    const Units *ours = m_project.design().units().first();
    if (!theirs || !ours)
        return true;
    if (std::abs(theirs->getLinearScale() - ours->getLinearScale()) > sameUnit)
        return m_questions.askToDo(CLoadStr(text::LayersTitle),
            CLoadStr(text::DesignUnitsDiffer).arg(theirs->getLinearLongDesc(), ours->getLinearLongDesc()),
            {text::AnswerGoOn, text::AnswerCancel});
    const auto said = dynamic_cast<Imperial *>(theirs->getSelectedUnits());
    const auto own = dynamic_cast<const Imperial *>(ours->getSelectedUnits());
    if (said && own)
        said->setLinearUnit(own->getLinearUnit());
    return true;
}

/// From the file's unit of length to the project's. Only a file of measured points comes without one: it has metres.
double DesignLayer::factorOf(const LXDocQM &file) const
{
    const Units *theirs = file.units().first(), *ours = m_project.design().units().first();
    return theirs && ours ? theirs->getLinearScale() / ours->getLinearScale()
                          : m_project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
}

ExchangeOutcome DesignLayer::bringIn(const QString &path, bool storesPoints, const ExchangeProgress &progress)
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
    hideSurfaces(file);
    const QStringList alignments = alignmentNames(file);
    QHash<QString, int> passedOver;
    for (const AlignmentQM *road : allRoads(file))
        passedOver.insert(road->getName(), sectionsPassedOver(*road));
    const QString unused = remarkOnUnused(file);
    const double toOurs = factorOf(file);

    // What cannot be written would be gone from the map until the project is opened again.
    if (const auto failure = design.SaveDesign())
        return ExchangeOutcome::failed(*failure);
    const QByteArray earlier = contentOf(design.designFile()), earlierMarks = contentOf(marksFile());
    const DesignMarks former = readMarks(marksFile());
    removeMarked(design, former, alignments);
    design.adaptUnits(file);
    bindToOwnPoints(file, design);
    const QHash<QString, QString> newNames = leaveNamesTo(file, design);
    const DesignMarks before = marksOf(design);
    const QStringList sameNames = design.take(reader.takeDocument());
    const DesignMarks present = marksOf(design), brought = DesignMarks(present).subtract(before);
    ExchangeOutcome outcome;
    // The list goes before the design: should the power fail in between, what came is not taken for work done here.
    const QByteArray designBefore = checksumOf(design.designFile());
    DesignMarks marks = DesignMarks(former).unite(brought);
    auto failure = writeWholeFile(marksFile(), toLines(marks, designBefore, path));
    if (!failure)
        failure = design.SaveDesign();
    if (!failure && storesPoints)
        failure = storeHexagonPoints(toOurs, outcome.remarks);
    if (failure) {
        if (earlierMarks.isEmpty())
            QFile::remove(marksFile());
        else
            std::ignore = writeWholeFile(marksFile(), earlierMarks);
        if (const auto notRestored = restoreDesign(earlier))
            failure->text += u'\n' + notRestored->text;
        return ExchangeOutcome::failed(*failure);
    }
    // What went may be made here again.
    std::ignore = writeWholeFile(marksFile(), toLines(marks.intersect(present), designBefore, path));
    QStringList renamedPoints;
    for (const auto &[name, newName] : newNames.asKeyValueRange())
        renamedPoints << CLoadStr(text::ExchangeNameChange).arg(name, newName);
    if (!renamedPoints.isEmpty())
        outcome.remarks << CLoadStr(text::DesignPointsRenamed).arg(shortList(renamedPoints));
    if (!sameNames.isEmpty())
        outcome.remarks << CLoadStr(text::DesignSameNames).arg(shortList(sameNames));
    m_takenRoads.clear();
    for (const QString &name : alignments)
        if (const AlignmentQM *alignment = design.FindAlignment(name)) {
            if (!sameNames.contains(name))
                m_takenRoads << name;
            outcome.remark(gapsOf(*alignment));
            outcome.remark(remarkOnSections(*alignment, passedOver.value(name)));
            outcome.remark(remarkOnSkew(*alignment));
        }
    outcome.remark(unused);
    draw();
    emit m_project.designChanged();
    return outcome;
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

/// As it was before a file was taken over.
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
    LXDocQM &design = m_project.design();
    // What cannot be written would be gone from the map until the project is opened again.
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
