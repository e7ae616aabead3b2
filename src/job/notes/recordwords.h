#pragma once

#include <QByteArrayView>
#include <QLatin1StringView>

/// Comments of older records by which these are read. Files keep them for good, so nobody translates or rewords them,
/// also where a page shows the same words in the surveyor's language. What new records have to say stands in a note of
/// its own, such as `SightNote`.
namespace recordWords {

/// Whether a record is a comment that begins with these words.
inline bool beginsComment(QByteArrayView record, QLatin1StringView words)
{
    return record.startsWith("--") && record.sliced(2).startsWith(QByteArrayView(words.data(), words.size()));
}
/// Whether it says nothing else.
inline bool isComment(QByteArrayView record, QLatin1StringView words)
{
    return record.size() == 2 + words.size() && beginsComment(record, words);
}

inline constexpr QLatin1StringView reciprocalLeg("Traverse point by reciprocal observation");

inline constexpr QLatin1StringView traverseClosure("Traverse closure"), closingPoint("Closing point: "),
    closingStation("Closing station: ");
inline constexpr QLatin1StringView anglesAdjusted("Angles adjusted evenly"),
    coordinatesAdjusted("Coordinates adjusted by the compass rule"),
    elevationsAdjusted("Elevations adjusted by distance");

inline constexpr QLatin1StringView editedWas("Edited, was: "), heightsInserted("Heights inserted afterwards");

} // namespace recordWords
