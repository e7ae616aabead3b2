#include "totalstation/scangrid.h"

#include "foundation/geometry/angles.h"

namespace {

constexpr double minStep = 0.1 / 3600;

/// Returns the number of positions along `span`. The last one also counts if only rounding puts it beyond the end.
qint64 positionsAlong(double span, double step)
{
    return span < 0 ? 0 : qint64(std::min(span, 360.0) / step + 1e-9) + 1;
}

} // namespace

bool ScanGrid::isValid() const
{
    return isDefined(horizontalStart + horizontalEnd + verticalStart + verticalEnd + step) && step >= minStep;
}

qint64 ScanGrid::columns() const
{
    const double span = horizontalEnd - horizontalStart;
    return positionsAlong(span < 0 ? normang(span) : span, step);
}

qint64 ScanGrid::rows() const { return positionsAlong(verticalEnd - verticalStart, step); }

Shot ScanGrid::direction(qint64 index) const
{
    const qint64 column = index / rows();
    const double along = double(index % rows()) * step;
    return {normang(horizontalStart + double(column) * step), column % 2 ? verticalEnd - along : verticalStart + along};
}
