#include "survey/control/prismcorrection.h"

#include "corrections/recordline.h"
#include "job/notes/checknote.h"
#include "job/notes/prismnote.h"
#include "job/notes/recordwords.h"

#include <algorithm>
#include <functional>

namespace {

/// 0 for a record without one.
int fieldOfDistance(const QString &record)
{
    return isRecord(record, {"SS", "TR", "SK", "BR", "RB", "RF"})       ? 5
        : isRecord(record, {"RS", "RE"}) || record.startsWith(u"--SI,") ? 4
        : record.startsWith(u"--Checked,")                              ? 7
                                                                        : 0;
}

/// The next distance was taped, computed or told before.
bool isWithoutPrism(const QString &comment)
{
    return comment == u"--Distance entered by hand" || comment.startsWith(u"--VS,")
        || recordWords::isComment(comment.toUtf8(), recordWords::reciprocalLeg);
}

Correction longerDistances(const QStringList &lines, double by, const std::function<bool(qsizetype line)> &isToPrism)
{
    Correction correction;
    bool isOther = false;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const QString &record = lines[line];
        isOther = isOther || (record.startsWith(u"--") && isWithoutPrism(record));
        const int field = isToPrism(line) ? fieldOfDistance(record) : 0;
        const double distance = field > 0 ? numberIn(record, field) : 0;
        if (distance > 0 && !isOther) {
            QStringList fields = record.split(u',');
            fields[field] = fields[field].left(2) + QString::number(distance + by, 'f', 4);
            correction.given.emplace(line, fields.join(u','));
        }
        isOther = isOther && !isRecord(record, {"SS", "TR", "SK"});
    }
    return correction;
}

} // namespace

Correction correctionOfPrism(const QStringList &lines, const QString &prism, double by)
{
    bool isInUse = false;
    std::map<QString, bool> backsights; // by their readings: a set-up is told again behind points with another prism
    return longerDistances(lines, by, [&](qsizetype line) {
        const QString &record = lines[line];
        if (const auto noted = readPrismNote(record))
            isInUse = *noted == prism;
        return isRecord(record, "BR") ? backsights.try_emplace(record.section(u',', 3), isInUse).first->second
                                      : isInUse;
    });
}

Correction correctionOfPrism(const QStringList &lines, const std::vector<qsizetype> &shots, double by)
{
    bool isLastOfThese = false;
    return longerDistances(lines, by, [&](qsizetype line) {
        if (readPrismNote(lines[line]))
            isLastOfThese = false;
        else if (fieldOfDistance(lines[line]) > 0 && !CheckNote::isNote(lines[line].toUtf8()))
            isLastOfThese = std::ranges::binary_search(shots, line);
        return isLastOfThese;
    });
}
