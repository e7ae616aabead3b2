#include "survey/control/closurereport.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "job/notes/recordwords.h"
#include "job/raw/rawfilestate.h"
#include "job/replay/rawreplay.h"
#include "text_control.h"
#include "units/surveyutility.h"

static QString ratioText(double length, double misclosure)
{
    if (!isDefined(length + misclosure))
        return {};
    if (std::abs(misclosure) < recordedPrecision * 2) // both ends are rounded in the records
        return CLoadStr(text::TravExact);
    return QString::asprintf("1:%.0f", length / std::abs(misclosure));
}

ClosureReport::ClosureReport(const Traverse &now, const CSurveyUtility &units, double scale) : m_units(units)
{
    const PntXYZ &known = now.known(), &computed = now.computed();
    const double length = now.length() / scale, miss = std::hypot(computed.x - known.x, computed.y - known.y) / scale;
    const bool lacksAngles = now.hasClosingPoint() && !isDefined(now.angularMisclosure());
    m_values = {units.FormatDistance(length), QString::number(now.legs()), units.FormatDistance(miss),
        miss > 2 * recordedPrecision ? units.FormatAngle(units.ApplyDirectionType(azm(known, computed)), true)
                                     : QString(),
        units.FormatDistance(computed.y - known.y), units.FormatDistance(computed.x - known.x),
        lacksAngles ? CLoadStr(text::TravNoStation) : units.FormatAngle(now.angularMisclosure()),
        ratioText(length, miss), units.FormatDistance(now.verticalMisclosure()),
        ratioText(length, now.verticalMisclosure())};
    if (!now.sharedEndName().isEmpty())
        m_values[Linear] = CLoadStr(text::TravOwnEnd).arg(now.sharedEndName());
    for (QString &value : m_values) {
        if (value.isEmpty())
            value = CLoadStr(now.hasClosingPoint() ? text::ControlMissing : text::TravNotClosed);
    }
}

QString ClosureReport::label(Row row)
{
    constexpr int labels[] = {text::TravLength, text::TravLegs, text::TravLinear, text::TravDirection, text::TravNorth,
        text::TravEast, text::TravAngular, text::TravHorizontalRatio, text::TravVertical, text::TravVerticalRatio};
    return CLoadStr(labels[row]);
}

QStringList ClosureReport::lines(const TraverseClosing &closing) const
{
    constexpr int partsIndent = 29;
    const auto line = [this](Row row) -> QString { return label(row) + ": " + value(row); };
    QStringList lines{recordWords::traverseClosure, line(Length), line(Legs)};
    if (closing.backsight)
        lines << recordWords::closingPoint + closing.backsight->name;
    else if (closing.station && isDefined(closing.azimuth()))
        lines << CLoadStr(text::TravAzimuthNote)
                     .arg(m_units.FormatAngle(m_units.ApplyDirectionType(closing.azimuth()), true));
    if (closing.station)
        lines << recordWords::closingStation + closing.station->name;
    lines << line(Linear) + u' ' + value(Direction);
    lines << QString(partsIndent, u' ') + line(North) + u' ' + line(East);
    for (const Row row : {Angular, HorizontalRatio, Vertical, VerticalRatio})
        lines << line(row);
    return lines;
}
