#include "survey/control/prismcorrection.h"

#include "corrections/editedrecords.h"
#include "corrections/recordline.h"
#include "foundation/text.h"
#include "job/notes/checknote.h"
#include "job/notes/prismnote.h"
#include "job/notes/recordwords.h"
#include "job/notes/sightnote.h"
#include "survey/control/cornersights.h"
#include "text_job.h"

#include <algorithm>
#include <functional>

namespace {

/// That would hit a point which was found from several.
bool isSightOfCorner(const QString &record) { return record.startsWith(u"--SI,"); }

/// The record by which the surveyor chooses the sight: that of its point where a comment tells it, or a round.
qsizetype chosenBy(const QStringList &lines, qsizetype sight)
{
    if (isSightOfCorner(lines[sight]) || isRecord(lines[sight], "RF"))
        while (sight < lines.size() - 1 && (isRemark(lines[sight]) || isRecord(lines[sight], "RF")))
            ++sight;
    return sight;
}

/// 0 for a record without one.
int fieldOfDistance(const QString &record)
{
    return isRecord(record, {"SS", "TR", "SK", "BR", "RB", "RF"}) ? 5
        : isRecord(record, {"RS", "RE"}) || isSightOfCorner(record) || StationSights::isToOrigin(record)
            || StationSights::isToBaseline(record)
        ? 4
        : record.startsWith(u"--Checked,") ? 7
                                           : 0;
}

/// The next distance was taped, computed or told before.
bool isWithoutPrism(const QString &comment)
{
    return comment == u"--Distance entered by hand" || comment.startsWith(u"--VS,")
        || recordWords::isComment(comment.toUtf8(), recordWords::reciprocalLeg);
}

PrismCorrection longerDistances(
    const QStringList &lines, double by, const JobState &job, const std::function<bool(qsizetype line)> &isToPrism)
{
    PrismCorrection correction;
    bool isOther = false, isCornerAlone = false; // it was found from sights at several heights
    qsizetype station = -1;
    std::vector<std::pair<qsizetype, QString>> left;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const QString &record = lines[line];
        isOther = isOther || (record.startsWith(u"--") && isWithoutPrism(record));
        station = isRecord(record, "OC") ? line : station;
        const bool isWrong = isToPrism(line);
        const int field = isWrong ? fieldOfDistance(record) : 0;
        const double distance = field > 0 ? numberIn(record, field) : 0;
        isCornerAlone = (isCornerAlone && !isSightOfCorner(record)) || (isWrong && CornerSights::beginAt(record));
        if (isCornerAlone && isRecord(record, "SP"))
            left.emplace_back(line, fieldOf(record, 1).trimmed());
        isCornerAlone = isCornerAlone && (isRemark(record) || isRecord(record, "LS"));
        if (const auto corner = distance > 0 ? SightNote::read(record.toUtf8()) : std::nullopt) {
            auto right = CornerSights{lines, station, line}.lengthened(by, job);
            if (right.empty())
                left.emplace_back(line, corner->point);
            correction.given.merge(right);
        } else if (distance > 0 && !isOther) {
            QStringList fields = record.split(u',');
            fields[field] = fields[field].left(2) + QString::number(distance + by, 'f', 4);
            correction.given.emplace(line, fields.join(u','));
        }
        if (StationSights::isToBaseline(record)
            && (correction.given.contains(line) || correction.given.contains(line - 1))) {
            const StationSights sights{lines, line - 1};
            auto follow = sights.following(correction.given, job);
            if (follow.empty())
                left.emplace_back(line, sights.station());
            correction.given.merge(follow);
        }
        isOther = isOther && !isRecord(record, {"SS", "TR", "SK"});
    }
    if (!left.empty()) {
        const RenamedPoints renamed(lines);
        for (const auto &[line, point] : left)
            correction.left << renamed.nameSince(line, point);
    }
    return correction;
}

/// The constant that the program or the instrument adds from there on.
bool tellsConstant(const QString &record)
{
    static const QString target = "--" + CLoadStr(text::TargetNote),
                         offset = "--" + CLoadStr(text::PrismOffsetNote).section(u"%1"_qs, 0, 0);
    return record.startsWith(target) || record.startsWith(offset);
}

} // namespace

ChosenPrisms::ChosenPrisms(const QStringList &lines) : m_shots(std::size_t(lines.size()))
{
    std::map<std::pair<QString, QString>, int> numbers;
    QString constant, own;
    int prism = 0, last = 0, choices = 0;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const QString &record = lines[line];
        const auto noted = readPrismNote(record);
        if (noted || tellsConstant(record) || prism == 0) {
            own = noted.value_or(own);
            constant = tellsConstant(record) ? record : constant;
            prism = numbers.try_emplace({constant, own}, int(numbers.size()) + 1).first->second;
        }
        m_shots[line].prism = prism;
        if (!isRecord(record, {"SS", "TR", "SK"}) && !isSightOfCorner(record))
            continue;
        choices += std::exchange(last, prism) != prism;
        m_shots[chosenBy(lines, line)].choice = choices;
    }
}

std::optional<StationSights> ChosenPrisms::sightsOfStation(const QStringList &lines, qsizetype shot) const
{
    qsizetype setup = shot;
    while (setup > 0 && !isRecord(lines[setup], "OC"))
        --setup;
    StationSights sights{lines, setup};
    while (sights.toOrigin > 0 && !StationSights::isToOrigin(lines[sights.toOrigin]))
        --sights.toOrigin;
    const bool isFound = sights.toOrigin > 0 && isAlike(sights.toOrigin, shot)
        && sights.station() == fieldOf(lines[setup], 1).trimmed();
    return isFound ? std::optional(sights) : std::nullopt;
}

PrismCorrection correctionOfPrism(const QStringList &lines, const QString &prism, double by, const JobState &job)
{
    bool isInUse = false;
    std::map<QString, bool> backsights; // by their readings: a set-up is told again behind points with another prism
    return longerDistances(lines, by, job, [&](qsizetype line) {
        const QString &record = lines[line];
        if (const auto noted = readPrismNote(record))
            isInUse = *noted == prism;
        return isRecord(record, "BR") ? backsights.try_emplace(record.section(u',', 3), isInUse).first->second
                                      : isInUse;
    });
}

PrismCorrection correctionOfPrism(
    const QStringList &lines, const std::vector<qsizetype> &shots, double by, const JobState &job)
{
    bool isLastOfThese = false;
    return longerDistances(lines, by, job, [&](qsizetype line) {
        if (readPrismNote(lines[line]))
            isLastOfThese = false;
        else if (fieldOfDistance(lines[line]) > 0 && !CheckNote::isNote(lines[line].toUtf8()))
            isLastOfThese = std::ranges::binary_search(shots, chosenBy(lines, line));
        return isLastOfThese;
    });
}
