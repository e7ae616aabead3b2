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

/// One reading of the whole text: values, point pairs 12..15 and point triples 12..15..17, at most two of them joined
/// by an operation.
struct CParseChain {
    static constexpr std::size_t longest = 7;

    std::vector<CParseWord> words;

    bool refersToPoints() const;
    CParseChain replaced(std::size_t place, const std::vector<CParseWord> &by) const;
};

/// The project's points that a typed direction or distance rests on: 12 and 15 of 12..15+90.
QStringList pointsNamedIn(const QString &text, const CSurveyUtility &units);

/// Reads a typed direction or distance with point references and one arithmetic operation.
///
/// A text may have several readings (a point may be called 12-1). All are kept until nothing is unresolved; the first
/// that makes sense gives the value.
class CParseEngine {
public:
    enum Mode { Direction = 0, Bearing = 1, Distance = 2, Station = 3 };

    CParseEngine(const CSurveyUtility &utility, const SurveyContext *points) : m_utility(utility), m_points(points) { }

    /// In the output unit, decimal degrees by default. `quadrantNumbers` reads 245 as S45E unless `azimuthOnly`.
    std::optional<double> ParseDirection(const QString &text, QString *error = nullptr, int input = 0, int output = 0,
        bool quadrantNumbers = false, bool pointsAllowed = true, bool arithmeticAllowed = true,
        bool azimuthOnly = false);
    /// In the output unit, the display distance unit by default. Without arithmetic 12+34.5 is a station.
    std::optional<double> ParseDistance(const QString &text, QString *error = nullptr, int input = 0, int output = 0,
        bool pointsAllowed = true, bool arithmeticAllowed = true);
    /// In the text that was read last.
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
