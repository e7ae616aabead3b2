#pragma once

#include "foundation/undefined.h"
#include "survey/stakeout/recordedstake.h"

#include <QHash>

#include <functional>

struct LastStake;

/// What the surveyor was told of a stake last, or how it was set where he was told nothing. Its peg stands as it did
/// then. Its cut or fill is marked as it was first, or anew since, for what he was told.
struct ToldStake {
    bool isOff = false;
    double by = undefined; ///< in plan; undefined where nothing was told of that
    double raisedBy = 0; ///< since its cut or fill was marked first
    bool isDesignGone = false;
    double towards = undefined; ///< its design, as LastStake::towards

    /// How far its design has gone in plan since, in whichever direction.
    double leftBy(const LastStake &now) const;
    double leftBy(double offNow, double towardsNow) const;
    bool isEmpty() const { return !isOff && !isDesignGone && !isDefined(by) && raisedBy == 0; }
};

/// StakeWatch remembers it as text, from one day to the next.
QString textOf(const QHash<QString, ToldStake> &told);
QHash<QString, ToldStake> toldIn(const QString &text);
/// For each stake, how far its design has moved.
QString textOf(const QHash<QString, DesignMove> &moves);
QHash<QString, DesignMove> designMovesIn(const QString &text);

// Keys begin with these that are not of what was told of a stake, but of points that are no stakes, of stakes that have
// been seen nearer to their design than when they were set, of those with a typed elevation, of those whose road has
// come to that, and of those on a saved surface whose points lie elsewhere now. One is of a further mark on a stake.
inline const QString ofPoint = QStringLiteral("point "), ofNearer = QStringLiteral("nearer "),
                     ofTyped = QStringLiteral("typed "), ofMet = QStringLiteral("met "),
                     ofSaved = QStringLiteral("saved "), ofOtherMark = QStringLiteral("mark ");
/// The point or the stake that a key is about.
QString nameIn(const QString &key);
QString markOf(const LastStake &stake);
/// One that is set again for the same place is another one.
QString keyOf(const LastStake &stake);
/// A stake that is set again under its name seems to be off by something else.
QString keyOfNearer(const LastStake &stake);

/// StakeSources::leastMiss, from what StakeWatch remembers.
std::function<double(const LastStake &stake)> leastMissesOf(const QString &told);
/// StakeSources::lastMove, likewise.
std::function<std::optional<DesignMove>(const QString &set)> lastMovesOf(const QString &told);
/// StakeSources::hasMetDesign, likewise.
std::function<bool(const QString &stake)> metDesignsOf(const QString &told);
