#pragma once

#include "totalstation/protocols/protocol.h"

/// Angles and lengths as the text protocols write them. What cannot be read, or cannot be true, is `undefined`.
namespace t2 {

inline constexpr double degreesPerGon = 0.9;
inline constexpr double degreesPerMil = 0.05625;
inline constexpr double metresPerFoot = 0.3048;

/// A decimal number without blanks or exponent.
double numberOf(const std::optional<QByteArray> &text);
/// Exactly so many digits from a position.
double digitsAt(const QByteArray &text, qsizetype first, qsizetype count);
/// DDDMMSS from a position; further digits are decimals of the seconds.
double dmsAt(const QByteArray &text, int first, int secondDigits, int degreeDigits = 3);
/// DDD.MMSS. With fewer than four decimals it has lost its end.
double packedAngle(const std::optional<QByteArray> &text);
/// The angle, if it lies on the circle.
double validCircleAngle(double degrees);
/// A circle reading with the sign "-" is counted anticlockwise.
double signedCircle(char sign, double degrees);
/// The distance, if it is above 0: instruments write 0 for none.
double positiveOrUndefined(double distance);
/// For instruments that do not name their unit, which is then the project's.
double fromProjectUnit(double distance, const DriverSettings &settings);
/// Whether the last three digits are the exclusive-or of all before them.
bool hasXorChecksum(const QByteArray &record);

inline bool hasAngles(const Shot &shot) { return isDefined(shot.horizontal) && isDefined(shot.zenith); }
bool startsWithAny(const QByteArray &text, std::initializer_list<const char *> beginnings);

/// Rounded to whole seconds, within one turn: 90.3015 and 0903015.
QByteArray packedText(double degrees);
QByteArray dmsDigits(double degrees);

/// Ends the waiting part with this status.
Verdict completeWith(DriverState &state, Status status, int detail = 0);
/// Ends the waiting part with a good shot, which the read-out may take too.
Verdict completeWith(DriverState &state, const Shot &shot, const Answer &answer, bool isNew = false);

} // namespace t2
