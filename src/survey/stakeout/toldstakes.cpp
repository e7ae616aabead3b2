#include "survey/stakeout/toldstakes.h"

#include "foundation/geometry/cogocalc.h"
#include "survey/stakeout/stakereport.h"

#include <QUrl>

static const QString goneDesign = QStringLiteral("gone");

double ToldStake::leftBy(const LastStake &now) const
{
    return isDefined(by) ? leftBy(now.offBy, now.towards) : now.worsenedBy();
}

double ToldStake::leftBy(double offNow, double towardsNow) const
{
    if (!isDefined(towards) || !isDefined(towardsNow))
        return std::abs(offNow - by);
    return dist(traversed({0, 0}, towards, by), traversed({0, 0}, towardsNow, offNow));
}

/// One word for each: its key, whether it is off, and by how much.
QString textOf(const QHash<QString, ToldStake> &told)
{
    QStringList words;
    for (const auto &[key, fault] : told.asKeyValueRange())
        words << QStringList{QString::fromLatin1(QUrl::toPercentEncoding(key)),
            QString::number(int(fault.isOff)) + (fault.isDesignGone ? goneDesign : QString()),
            QString::number(fault.by), QString::number(fault.raisedBy), QString::number(fault.towards)}
                     .join(u':');
    words.sort();
    return words.join(u' ');
}

QHash<QString, ToldStake> toldIn(const QString &text)
{
    QHash<QString, ToldStake> told;
    for (const QString &word : text.split(u' ', Qt::SkipEmptyParts)) {
        const QStringList parts = word.split(u':');
        if (parts.size() == 4 || parts.size() == 5) // earlier versions did not tell the direction
            told.insert(QUrl::fromPercentEncoding(parts[0].toLatin1()),
                {parts[1].startsWith(u'1'), parts[2].toDouble(), parts[3].toDouble(), parts[1].endsWith(goneDesign),
                    parts.size() == 5 ? parts[4].toDouble() : undefined});
    }
    return told;
}

/// These begin words among these, too.
static const QString ofDesign = QStringLiteral("design");

QString textOf(const QHash<QString, DesignMove> &moves)
{
    QStringList words;
    for (const auto &[set, by] : moves.asKeyValueRange())
        words << QStringList{ofDesign, QString::fromLatin1(QUrl::toPercentEncoding(set)), QString::number(by.east),
            QString::number(by.north), QString::number(by.up), QString::number(by.offset)}
                     .join(u':');
    words.sort();
    return words.join(u' ');
}

QHash<QString, DesignMove> designMovesIn(const QString &text)
{
    QHash<QString, DesignMove> moves;
    for (const QString &word : text.split(u' ', Qt::SkipEmptyParts))
        if (const QStringList parts = word.split(u':'); parts.size() == 6 && parts[0] == ofDesign)
            moves.insert(QUrl::fromPercentEncoding(parts[1].toLatin1()),
                {parts[2].toDouble(), parts[3].toDouble(), parts[4].toDouble(), parts[5].toDouble()});
    return moves;
}

QString markOf(const LastStake &stake)
{
    const QString &known = stake.name.isEmpty() ? stake.marked : stake.name;
    return known.isEmpty() ? stake.wording + QString::number(stake.station, 'f', 3) : known;
}

QString keyOf(const LastStake &stake)
{
    if (stake.name.isEmpty())
        return markOf(stake) + u' ' + stake.set;
    return stake.laterMarks == 0 ? stake.name : ofOtherMark + QString::number(stake.laterMarks) + u' ' + stake.name;
}

QString keyOfNearer(const LastStake &stake)
{
    return ofNearer + QString::number(stake.seemedOffBy, 'f', 3) + u' ' + markOf(stake);
}

QString nameIn(const QString &key)
{
    for (const QString &kind : {ofPoint, ofTyped, ofMet, ofSaved})
        if (key.startsWith(kind))
            return key.sliced(kind.size());
    for (const QString &kind : {ofNearer, ofOtherMark}) // with a number
        if (key.startsWith(kind))
            return key.sliced(key.indexOf(u' ', kind.size()) + 1);
    return key;
}

std::function<double(const LastStake &stake)> leastMissesOf(const QString &told)
{
    return [misses = toldIn(told)](const LastStake &stake) {
        const auto seen = misses.constFind(keyOfNearer(stake));
        return seen == misses.cend() ? undefined : seen->by;
    };
}

std::function<std::optional<DesignMove>(const QString &set)> lastMovesOf(const QString &told)
{
    return [moves = designMovesIn(told)](const QString &set) {
        const auto last = moves.constFind(set);
        return last == moves.cend() ? std::nullopt : std::optional(*last);
    };
}

std::function<bool(const QString &stake)> metDesignsOf(const QString &told)
{
    return [all = toldIn(told)](const QString &stake) { return all.contains(ofMet + stake); };
}
