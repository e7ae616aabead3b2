#pragma once

#include "totalstation/protocols/protocol.h"

/// Helpers that read and write the angles and lengths of the text protocols. What cannot be read, or cannot be true,
/// becomes `undefined`.
namespace t2 {

inline constexpr double degreesPerGon = 0.9;
inline constexpr double degreesPerMil = 0.05625;
inline constexpr double metresPerFoot = 0.3048;

/// Reads a decimal number without blanks or exponent.
double numberOf(const std::optional<QByteArray> &text);
/// Reads exactly `count` digits from position `first`.
double digitsAt(const QByteArray &text, qsizetype first, qsizetype count);
/// Reads an angle written as DDDMMSS from position `first`. If `secondDigits` is more than 2, the further digits are
/// decimals of the seconds.
double dmsAt(const QByteArray &text, int first, int secondDigits, int degreeDigits = 3);
/// Reads an angle written as DDD.MMSS. One with fewer than four decimals is undefined, because its end is missing.
double packedAngle(const std::optional<QByteArray> &text);
/// Returns the angle if it lies between 0 and 360 degrees, otherwise `undefined`.
double validCircleAngle(double degrees);
/// Converts a circle reading to clockwise degrees. After the sign "-", the instrument counts anticlockwise. Any sign
/// but "+" and "-" makes the reading `undefined`.
double signedCircle(char sign, double degrees);
/// Returns the distance if it is above 0, otherwise `undefined`: instruments write 0 for a missing distance.
double positiveOrUndefined(double distance);
/// Converts a distance to metres that comes from an instrument without a unit in its records. The project's unit is
/// assumed.
double fromProjectUnit(double distance, const DriverSettings &settings);
/// Returns whether the last three digits of `record` are the exclusive-or of all bytes before them.
bool hasXorChecksum(const QByteArray &record);

inline bool hasAngles(const Shot &shot) { return isDefined(shot.horizontal) && isDefined(shot.zenith); }
bool startsWithAny(const QByteArray &text, std::initializer_list<const char *> beginnings);

/// Formats an angle, rounded to whole seconds, as 90.3015. dmsDigits() formats it as 0903015.
QByteArray packedText(double degrees);
QByteArray dmsDigits(double degrees);

/// Sets the status and returns the verdict that ends the waiting part.
Verdict completeWith(DriverState &state, Status status, int detail = 0);
/// Stores a successful shot and returns the verdict that ends the waiting part. With `isNew`, the read-out takes over
/// the shot, too.
Verdict completeWith(DriverState &state, const Shot &shot, const Answer &answer, bool isNew = false);

} // namespace t2
