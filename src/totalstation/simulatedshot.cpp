#include "totalstation/simulatedshot.h"

#include "foundation/geometry/angles.h"
#include <QRandomGenerator>

Shot simulatedShotNear(const Shot &wanted, double stakingTolerance, QRandomGenerator &random)
{
    constexpr double widening = 1.2;
    const double reach = stakingTolerance * widening;
    const auto miss = [&] { return random.bounded(reach * widening) - reach; };
    Shot shot = wanted;
    shot.horizontal = normang(wanted.horizontal + cogo_radToDeg(std::atan2(miss(), wanted.slope)));
    shot.zenith += cogo_radToDeg(std::atan2(miss(), wanted.slope));
    shot.slope += miss();
    return shot;
}
