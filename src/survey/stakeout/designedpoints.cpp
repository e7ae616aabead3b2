#include "survey/stakeout/designedpoints.h"

#include "job/points/pointstore.h"
#include "job/raw/projectfiles.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"
#include "job/replay/recordedpoints.h"
#include "survey/stakeout/recordedstake.h"
#include "survey/stakeout/stakereader.h"
#include "survey/stakeout/staketarget.h"

namespace {

constexpr QByteArrayView beforeRecipe = ",--";

struct Designed {
    NamedPoints::Value point = 0;
    PntXYZ place = {};
    QString recipe = {};
};

std::optional<Designed> readNote(const RawFields &record, RecordedPoints &points)
{
    const QByteArrayView comment = record.isComment() ? record.comment() : QByteArrayView();
    const RawFields fields(comment);
    QString name;
    if (!fields.is("PD") || !fields.text(1, "PN", name))
        return std::nullopt;
    const PntXYZ place{
        recordedNumber(fields, 3, "E "), recordedNumber(fields, 2, "N "), recordedNumber(fields, 4, "EL")};
    const qsizetype recipe = comment.indexOf(beforeRecipe);
    return Designed{points.use(name.trimmed()), place, recordText(comment.sliced(recipe + beforeRecipe.size()))};
}

bool isThere(const PntXYZ &one, const PntXYZ &other)
{
    return dist(one, other) <= stakeRounding && !(std::abs(one.z - other.z) > stakeRounding);
}

} // namespace

void writeDesignNote(RawWriter &records, const Pnt &point, const QString &recipe)
{
    const auto number = [](double value) { return QString::number(toStored(value), 'f', 4); };
    records.WriteComment(QStringLiteral("PD,PN%1,N %2,E %3,EL%4")
                             .arg(inRecord(point.name), number(point.y), number(point.x), number(point.z))
        + QLatin1StringView(beforeRecipe) + recipe);
}

std::optional<Failure> readLeftPoints(CSvPnts &points, const StakeSources &project, std::vector<LeftPoint> &left)
{
    RecordedPoints recorded;
    std::vector<Designed> designed;
    const auto read = [&](qint64, QByteArrayView record, bool isDamaged) {
        const RawFields fields(isDamaged ? QByteArrayView() : record);
        recorded.read(fields, record);
        if (const auto point = readNote(fields, recorded))
            designed.push_back(*point);
    };
    if (auto failure = readAllFiles(points.raw(), read))
        return failure;
    for (const auto &[name, value] : recorded.named().present().asKeyValueRange()) {
        const auto design = std::ranges::find(designed, value, &Designed::point);
        const auto point = points.pointRecord(points.nameInRecords(name));
        if (design == designed.end() || !point || !isThere(*point, design->place))
            continue;
        const auto target = project.designOf(design->recipe, design->place).target;
        if (!target || isThere(target->design, *point))
            continue;
        const double aside = dist(target->design, *point);
        left.push_back({point->name, aside > stakeRounding ? aside : std::abs(target->design.z - point->z)});
    }
    std::ranges::sort(left, {}, &LeftPoint::name);
    return std::nullopt;
}
