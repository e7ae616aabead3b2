#pragma once

#include "program/program.h"

namespace week {

/// The command line of the process that works a shift.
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

/// What the crew asks of the field. It prints a line "@ request east north up number name code" on its standard output,
/// and the field answers with an empty line when it is done.
enum class Request {
    CarryRover, ///< carries the rover to the spot
    PlaceTripod, ///< puts the tripod over the spot; the number is the height of the axis
    AimAtPrism, ///< aims at a prism whose centre is the spot; the number is the face
    NotePoint, ///< from now on, the table must have a point of this name and code at the spot
    Kill,
};

constexpr double roverPoleMetres = 2.15;

} // namespace week
