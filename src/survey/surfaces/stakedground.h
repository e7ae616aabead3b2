#pragma once

#include <QStringList>

/// On which surface of the project's points a peg was set.
struct StakedGround {
    QStringList points; ///< between which it stands
    QStringList kinds; ///< that these had then, see groundKind(), should they be deleted; older pegs lack them
    QString time; ///< when it was set
};
