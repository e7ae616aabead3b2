#include "exchange/shapefile/shapeexport.h"

#include "exchange/contents.h"
#include "exchange/exportedpoints.h"
#include "exchange/figurespans.h"
#include "exchange/shapefile/shapeset.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "kit/table/openfile.h"
#include "project/projectcoding.h"
#include "text_exchange.h"

#include <QDir>
#include <QSaveFile>

#include <list>

namespace {

constexpr double widestArcStep = 6; // degrees
constexpr int nameWidth = 32, numberWidth = 16, decimals = 6;
constexpr int pointsBetweenUpdates = 4096;
constexpr int gatheredPercent = 50;

QString number(double value) { return isDefined(value) ? QString::number(value, 'f', decimals) : QString(); }

/// Returns nullopt if the surveyor has cancelled.
std::optional<ShapeSet> pointSet(CQuillmarkDoc &project, const PercentCallback &progress)
{
    const auto coordinate = [](const char *name) { return ShapeSet::Field{name, 'N', numberWidth, decimals}; };
    ShapeSet set(project.place().name, ShapeSet::Points,
        {{"NAME", 'C', nameWidth}, {"DESC"}, coordinate("NORTH"), coordinate("EAST"), coordinate("ELEVATION"), {"CODE"},
            {"NOTE"}, {"ROLE"}, {"TIMESTAMP"}});
    CgPointsQM &points = *project.points().collection();
    const std::vector<int> records = exportedRecords(points);
    for (std::size_t i = 0; i < records.size(); ++i) {
        if (i % pointsBetweenUpdates == 0 && progress && !progress(int(i * gatheredPercent / records.size())))
            return std::nullopt;
        const CgPointQM *point = points.pointOfRecord(records[i]);
        if (!point)
            continue;
        const Pnt plain = point->NewPnt();
        set.add({plain},
            {plain.name, point->getDesc(), number(plain.y), number(plain.x), number(plain.z), exportedCode(*point),
                plain.note, point->hasValue_Role() ? EnumSurveyRoleType::String(point->getRole()) : QString(),
                point->getTimeStamp()});
    }
    return set;
}

ShapeSet figureSet(const QString &projectName, const CFigures &figures, int &withoutElevation)
{
    ShapeSet set(projectName + QStringLiteral("_PolyLine"), ShapeSet::Lines, {{"NAME", 'C', nameWidth}});
    for (const auto &figure : figures.figures()) {
        // Smooth curves are written as straight lines between their vertices. A line of one point is no valid shape.
        const std::vector<PntXYZ> line = flattened(*figure, widestArcStep, 1);
        if (line.size() < 2)
            continue;
        set.add(line, {figure->code});
        withoutElevation += lacksElevation(line);
    }
    return set;
}

/// Returns a shapefile for each table of attributes, even if the feature library no longer has the feature. A record
/// whose point was deleted gets a null shape.
std::vector<ShapeSet> featureSets(const CFeatureDB &library, const CSvPnts &points)
{
    std::vector<ShapeSet> sets;
    for (const FeatureTable *table : library.tables()) {
        std::vector<ShapeSet::Field> fields;
        for (const TableField &field : table->fields())
            fields.push_back({field.name.toLatin1(), field.type, field.width, field.decimals});
        ShapeSet &set = sets.emplace_back(table->name(), ShapeSet::Points, fields);
        for (const TableRecord &record : table->records()) {
            QStringList values;
            for (int field = 0; field < int(fields.size()); ++field)
                values << table->valueOf(record, field);
            const auto point = points.pointRecord(table->pointOf(record));
            set.add(point ? std::vector<PntXYZ>{*point} : std::vector<PntXYZ>(), values);
        }
    }
    return sets;
}

ExchangeOutcome notWritten(const QString &path)
{
    return ExchangeOutcome::failed(CLoadStr(text::ExchangeNotWritten).arg(QDir::cleanPath(path)));
}

/// Writes all files before it replaces the first old one, because shapes and table rows belong together by their order.
ExchangeOutcome writeSets(const std::vector<ShapeSet> &sets, const QDir &folder, const PercentCallback &progress)
{
    std::list<QSaveFile> written;
    for (const ShapeSet &set : sets) {
        if (progress && !progress(gatheredPercent))
            return ExchangeOutcome::cancelled();
        if (set.count() == 0)
            continue;
        const auto files = set.files();
        if (files.empty() || !folder.mkpath(QStringLiteral(".")) || !syncFolderOf(folder.path()))
            return notWritten(folder.filePath(set.name() + QStringLiteral(".shp")));
        for (const auto &[extension, bytes] : files) {
            QSaveFile &file = written.emplace_back(folder.filePath(set.name() + u'.' + QLatin1String(extension)));
            if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush())
                return notWritten(file.fileName());
        }
    }
    for (QSaveFile &file : written)
        if (const auto failure = finishWholeFile(file, {CLoadStr(text::ExchangeNotWritten).arg(file.fileName())}))
            return ExchangeOutcome::failed(*failure);
    if (progress)
        progress(100);
    return {};
}

/// Returns a remark on the shapefiles in the folder for which there is no data now. They may be those of an earlier
/// export or somebody else's, so they stay.
QString remarkOnOthers(const std::vector<ShapeSet> &sets, const QDir &folder)
{
    QStringList others;
    for (const ShapeSet &set : sets)
        if (const QString file = set.name() + QStringLiteral(".shp"); set.count() == 0 && folder.exists(file))
            others << file;
    return others.isEmpty() ? QString() : CLoadStr(text::ShapesNotFromExport).arg(shortList(others));
}

} // namespace

QString shapefileFolder(const CQuillmarkDoc &project) { return project.place().folder + QStringLiteral("Shapefiles"); }

ExchangeOutcome ExportShapefiles(
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &folder, const PercentCallback &progress)
{
    // In the project's folder, the table of the points would replace the project's own one.
    if (QDir(folder) == QDir(project.place().folder))
        return notWritten(folder);
    // The memory card may be another one, with a project of the same name.
    if (const auto failure = project.rawFile().reopenIfReplaced())
        return ExchangeOutcome::failed(*failure);
    int flatFigures = 0;
    auto points = pointSet(project, progress);
    if (!points)
        return ExchangeOutcome::cancelled();
    std::vector<ShapeSet> sets = featureSets(coding.attributes(), project.points());
    sets.insert(sets.begin(), figureSet(project.place().name, coding.figures(), flatFigures));
    sets.insert(sets.begin(), std::move(*points));
    ExchangeOutcome outcome = writeSets(sets, QDir(folder), progress);
    if (!outcome.isDone())
        return outcome;
    outcome.remark(CLoadStr(text::ExchangeWritten).arg(folder) + u' '
        + contentsText(
            project.job(), {{text::ExchangePoints, sets[0].count()}, {text::ExchangeLines, sets[1].count()}}));
    outcome.addToFirstRemark(leftOutText(project, coding, {.attributes = true}));
    if (const QStringList incomplete = coding.attributes().incompletePoints(); !incomplete.isEmpty())
        outcome.remark(CLoadStr(text::ShapeAttributesMissing).arg(shortList(incomplete)));
    outcome.remark(remarkOnOthers(sets, QDir(folder)));
    outcome.remark(remarkOnElevations(text::ExchangeFlatPoints, *project.points().collection()));
    if (flatFigures)
        outcome.remark(CLoadStr(text::ExchangeFlatLines).arg(flatFigures));
    return outcome;
}
