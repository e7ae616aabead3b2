#pragma once

#include "program/program.h"

namespace week {

/// What a shift's process is told on its command line.
struct Orders {
    QString shift;
    ProjectKind trial = ProjectKind::Plain;
    QString home;
    QString receiver, correctionPort, casterPort, station;

    QStringList arguments() const
    {
        return {"--shift", shift, QString::number(int(trial)), home, receiver, correctionPort, casterPort, station};
    }
    static std::optional<Orders> fromArguments(const QStringList &all)
    {
        if (all.size() != 9 || all[1] != "--shift")
            return std::nullopt;
        return Orders{all[2], ProjectKind(all[3].toInt()), all[4], all[5], all[6], all[7], all[8]};
    }
};

/// What the crew asks of the field: a line "@ request east north up number name code" on its standard output. The field
/// answers with an empty line when it is done.
enum class Request {
    CarryRover, ///< onto the spot
    PlaceTripod, ///< over the spot, with the axis so high
    AimAtPrism, ///< whose centre is the spot, on that face
    NotePoint, ///< the table has the point of that name and code at the spot from now on
    Kill,
};

constexpr double roverPoleMetres = 2.15;

} // namespace week
