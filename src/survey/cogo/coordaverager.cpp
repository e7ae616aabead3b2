#include "survey/cogo/coordaverager.h"

#include "foundation/geometry/cogocalc.h"
#include "job/raw/rawwriter.h"
#include "text_cogo.h"
#include "units/surveyutility.h"

std::optional<PntXYZ> CCoordAverager::ComputeMean() const
{
    PntXYZ sum{0, 0, 0};
    int places = 0, elevations = 0;
    for (const auto &[point, isIncluded] : m_entries) {
        if (!isIncluded || !crds_xyDefined(point))
            continue;
        sum.x += point.x;
        sum.y += point.y;
        ++places;
        if (isDefined(point.z)) {
            sum.z += point.z;
            ++elevations;
        }
    }
    if (places == 0)
        return std::nullopt;
    return PntXYZ{sum.x / places, sum.y / places, elevations ? sum.z / elevations : undefined};
}

CCoordAverager::Residual CCoordAverager::GetResidual(const PntXYZ &mean, int i, double scale) const
{
    const Pnt &point = GetPnt(i);
    return {dist(mean, point, scale), azm(mean, point), mean.z - point.z};
}

QStringList CCoordAverager::averaged() const
{
    QStringList names;
    for (const auto &[point, isIncluded] : m_entries) {
        if (isIncluded)
            names << point.name;
    }
    return names;
}

void CCoordAverager::WriteRawRecords(RawWriter &records, const Pnt &mean, const CSurveyUtility &units) const
{
    records.WriteComment(QStringLiteral("Coordinate Averaging"));
    for (const auto &[point, isIncluded] : m_entries) {
        if (isIncluded)
            records.WriteLine(CLoadStr(text::AverageRecord)
                                  .arg(point.name, units.FormatDistance(mean.y - point.y),
                                      units.FormatDistance(mean.x - point.x), units.FormatDistance(mean.z - point.z)));
    }
    records.WriteStorePoint(mean);
}
