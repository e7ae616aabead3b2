#pragma once

#include "foundation/geometry/cogorecords.h"
#include "units/surveycontext.h"

#include <QStringList>
#include <QStringView>
#include <deque>
#include <optional>
#include <vector>

class CSurveyUtility;

/// One piece of a typed expression.
struct CParseWord {
    enum Kind { Unresolved, Invalid, Separator, Operator, Point, Value };

    QStringView text{};
    Kind kind = Unresolved;
    char16_t operation = 0;
    PntXYZ point{};
    double value = undefined;
};

/// One way to read the whole text: a value, or two values joined by an operation. A pair of points (12..15) or three
/// points (12..15..17) also stand for a value.
struct CParseChain {
    static constexpr std::size_t longest = 7;

    std::vector<CParseWord> words;

    bool refersToPoints() const;
    CParseChain replaced(std::size_t place, const std::vector<CParseWord> &by) const;
};

/// Returns the points to which a typed direction or distance refers: 12 and 15 for 12..15+90.
QStringList pointsNamedIn(const QString &text, const CSurveyUtility &units);

/// Reads a typed direction or distance, with references to points and one arithmetic operation.
///
/// A text may be read in several ways, because a point may be called 12-1. The first way that gives a value counts.
class CParseEngine {
public:
    enum Mode { Direction = 0, Bearing = 1, Distance = 2, Station = 3 };

    CParseEngine(const CSurveyUtility &utility, const SurveyContext *points) : m_utility(utility), m_points(points) { }

    /// Returns the direction in the unit `output`, by default in decimal degrees, or nullopt if the text cannot be
    /// read. With `quadrantNumbers`, 245 is S45E, unless `azimuthOnly` is set.
    std::optional<double> ParseDirection(const QString &text, QString *error = nullptr, int input = 0, int output = 0,
        bool quadrantNumbers = false, bool pointsAllowed = true, bool arithmeticAllowed = true,
        bool azimuthOnly = false);
    /// Returns the distance in the unit `output`, by default in the display unit, or nullopt if the text cannot be
    /// read. Without arithmetic, 12+34.5 is a station.
    std::optional<double> ParseDistance(const QString &text, QString *error = nullptr, int input = 0, int output = 0,
        bool pointsAllowed = true, bool arithmeticAllowed = true);
    /// Returns the points to which the last text referred.
    const QStringList &points() const { return m_named; }

private:
    std::optional<double> Evaluate(
        Mode mode, const QString &text, QString *error, bool pointsAllowed, bool arithmeticAllowed);
    std::optional<double> search(QStringView text, bool pointsAllowed, bool arithmeticAllowed);
    std::optional<double> readValue(QStringView text, bool isOffset = false) const;
    std::optional<double> readAzimuth(QStringView text) const;
    std::optional<PntXYZ> readPoint(QStringView text) const;
    std::vector<std::vector<CParseWord>> readingsOf(
        const CParseChain &chain, std::size_t place, bool pointsAllowed, bool arithmeticAllowed) const;

    std::optional<double> valueOf(const CParseChain &chain) const;
    std::optional<double> termOf(const CParseChain &chain, std::size_t &place) const;
    double directionOrDistance(const PntXYZ &from, const PntXYZ &to) const;
    double joined(const PntXYZ &first, const PntXYZ &second, const PntXYZ &third) const;
    bool isAngle() const { return m_mode == Direction || m_mode == Bearing; }

    const CSurveyUtility &m_utility;
    const SurveyContext *m_points; // borrowed; null when there is no project
    Mode m_mode = Direction;
    bool m_isPlainAngle = false;
    int m_input = 0;
    int m_output = 0;
    QStringList m_named;
};
