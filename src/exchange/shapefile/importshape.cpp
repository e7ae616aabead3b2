#include "exchange/shapefile/importshape.h"

#include "exchange/companionfile.h"
#include "exchange/contents.h"
#include "exchange/systemnamedinfile.h"
#include "job/jobstate.h"
#include "job/points/pointfieldsize.h"
#include "kit/table/codepage.h"
#include "project/projectcoding.h"
#include "text_exchange.h"

namespace {

constexpr int longestCode = 65, longestRingCode = 31, longestDescription = 50; // in letters
constexpr int shapesBetweenUpdates = 64;
constexpr int finished = 1; // for figure_rec::status

/// Returns the content of the file beside `path` that has this extension; empty if there is none.
QByteArray companion(const QString &path, const char *extension)
{
    QFile file(companionFile(path, QLatin1String(extension)));
    return !file.fileName().isEmpty() && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

bool isSamePlace(const PntXYZ &a, const PntXYZ &b) { return a.x == b.x && a.y == b.y; }

/// Returns whether the part ends where it began. A line that ends at another height than it began is not closed.
bool isLoop(const std::vector<PntXYZ> &line, ShapeReader::Kind kind)
{
    if (kind == ShapeReader::Points || line.size() < 2 || !isSamePlace(line.front(), line.back()))
        return false;
    const double first = line.front().z, last = line.back().z;
    return kind == ShapeReader::Rings || first == last || (!isDefined(first) && !isDefined(last));
}

} // namespace

ExchangeOutcome CImportShape::Import(
    const QString &path, const FieldChoice &chooseField, const PercentCallback &progress)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return ExchangeOutcome::failed(CLoadStr(text::ShapeNotOpened).arg(path));
    ShapeReader reader;
    if (const auto failure = reader.open(file.readAll(), companion(path, "dbf"), companion(path, "cpg")))
        return ExchangeOutcome::failed(*failure);
    const QStringList fields = reader.fieldNames();
    const std::optional<int> field = fields.isEmpty() ? -1 : chooseField(fields, reader.typeName());
    if (!field)
        return {ExchangeOutcome::Cancelled, {CLoadStr(text::ShapeNothingImported)}};

    const auto factors = factorsOfFile(m_project.job().units, path);
    if (const auto failure = std::get_if<Failure>(&factors))
        return ExchangeOutcome::failed(*failure);
    m_factors = std::get<NumberFactors>(factors);
    ExchangeOutcome outcome = readShapes(reader, *field, progress);
    if (outcome.isDone())
        outcome.addToFirstRemark(systemNamedInFile(path));
    if (const auto failure = outcome.isDone() ? m_new.store(&m_coding.figures()) : std::nullopt)
        outcome = ExchangeOutcome::failed(*failure);
    AutomapCollectionQM &codes = m_coding.codes().automap();
    if (!outcome.isDone()) {
        for (const QString &code : std::as_const(m_newCodes))
            codes.RemoveCode(code);
    } else if (const auto failure = m_newCodes.isEmpty() ? std::nullopt : codes.SaveCodeList()) {
        outcome.remark(failure->text);
    }
    return outcome;
}

ExchangeOutcome CImportShape::readShapes(const ShapeReader &reader, int field, const PercentCallback &progress)
{
    bool isCancelled = false;
    int taken = 0, withoutPlace = 0;
    for (int record = 0; record < reader.count(); ++record) {
        if (record % shapesBetweenUpdates == 0 && progress && !progress(int(100LL * record / reader.count()))) {
            isCancelled = true;
            break;
        }
        auto shape = reader.shape(record);
        if (!shape)
            return ExchangeOutcome::failed(CLoadStr(text::ShapeDamaged).arg(record + 1));
        if (shape->parts.empty()) {
            ++withoutPlace;
            continue;
        }
        const QString name = reader.value(record, field).simplified();
        addCode(name);
        for (std::vector<PntXYZ> &part : shape->parts)
            addPart(std::move(part), shape->kind, name);
        ++taken;
    }
    ExchangeOutcome outcome{.remarks = {CLoadStr(text::ShapeImported).arg(taken).arg(reader.typeName()) + u' '
                                + contentsText(m_project.job(), {{text::ExchangePoints, m_new.count()}})}};
    if (isCancelled)
        outcome.remark(CLoadStr(text::ShapeImportCancelled));
    if (reader.isTableCutShort())
        outcome.remark(CLoadStr(text::ShapeTableCutShort));
    if (withoutPlace)
        outcome.remark(CLoadStr(text::ShapesWithoutPlace).arg(withoutPlace));
    if (!m_factors.unit.isEmpty())
        outcome.remark(CLoadStr(text::ShapeConvertedFrom).arg(m_factors.unit));
    return outcome;
}

void CImportShape::addCode(const QString &name)
{
    if (AutomapObjectQM *added = m_coding.codes().automap().AddCode(name)) {
        added->feature().description = name.left(longestDescription);
        added->LoadFromCode();
        m_newCodes << name;
    }
}

void CImportShape::addPart(std::vector<PntXYZ> places, ShapeReader::Kind kind, const QString &name)
{
    // A segment without length has no direction. The last point of a closed line is the first one again, so it is not
    // stored twice.
    if (kind != ShapeReader::Points)
        places.erase(std::unique(places.begin(), places.end(), isSamePlace), places.end());
    const bool closes = kind == ShapeReader::Rings || isLoop(places, kind);
    if (isLoop(places, kind))
        places.pop_back();
    const QString letters = name.left(kind == ShapeReader::Rings ? longestRingCode : longestCode);
    const QString code = QString::fromUtf8(cutToWholeLetters(letters.toUtf8(), pointfieldsize::code));
    auto figure = CFigures::AllocFigure();
    for (const PntXYZ &place : places) {
        Pnt point(m_factors.plan * place.x, m_factors.plan * place.y, m_factors.height * place.z);
        point.code = code;
        CFigures::NewVertex(
            *figure, m_new.add(point, PointOrigin::imported(EnumSurveyRoleType::userEnteredPoint)), Straight);
    }
    if (kind == ShapeReader::Points || places.size() < 2)
        return;
    figure->code = lineCodeFor(m_coding, name);
    if (closes && places.size() > 2) {
        CFigures::NewVertex(*figure, Pnt(figure->first()->point), Straight);
        figure->status = finished;
        if (kind == ShapeReader::Rings)
            figure->name = code;
    }
    m_new.add(std::move(figure));
}
