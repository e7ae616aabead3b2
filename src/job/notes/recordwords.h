#pragma once

#include <QByteArrayView>
#include <QLatin1StringView>

/// Texts of comment records that the program recognises when it reads a raw data file. Existing files contain them, so
/// they must never be translated or reworded, even where a page shows the same text in the surveyor's language. Put new
/// information into notes such as `SightNote` instead.
namespace recordWords {

/// Returns whether `record` is a comment that begins with `words`.
inline bool beginsComment(QByteArrayView record, QLatin1StringView words)
{
    return record.startsWith("--") && record.sliced(2).startsWith(QByteArrayView(words.data(), words.size()));
}
/// Returns whether `record` is a comment that consists of `words` alone.
inline bool isComment(QByteArrayView record, QLatin1StringView words)
{
    return record.size() == 2 + words.size() && beginsComment(record, words);
}

// How a free station uses its next sight: the position first, then the elevation, with a blank between them
inline constexpr QLatin1StringView forPosition("Used for the position,"), notForPosition("Not used for the position,"),
    forElevation("used for the elevation"), notForElevation("not used for the elevation");

inline constexpr QLatin1StringView reciprocalLeg("Traverse point by reciprocal observation");

inline constexpr QLatin1StringView traverseClosure("Traverse closure"), closingPoint("Closing point: "),
    closingStation("Closing station: ");
inline constexpr QLatin1StringView anglesAdjusted("Angles adjusted evenly"),
    coordinatesAdjusted("Coordinates adjusted by the compass rule"),
    elevationsAdjusted("Elevations adjusted by distance");

inline constexpr QLatin1StringView editedWas("Edited, was: "), heightsInserted("Heights inserted afterwards");

} // namespace recordWords
