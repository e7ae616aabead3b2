#include "gnss/drivers/navcom/starfiredatum.h"

#include "coordsys/gpsposition.h"
#include "gnss/drivers/messagehelpers.h"

namespace {

enum DatumMode { OwnParameters = 2, NorthAmerica = 3, Australia = 4 };

std::optional<DatumShift> shiftOf(const structLBandG2 &s)
{
    constexpr double arcSecond = 4.848136811095371e-06, millimetre = 0.001, billionth = 1e-9;
    switch (s.LBandDatumTransMode) {
    case OwnParameters:
        return DatumShift{double(s.LBandDatumRefYear), {s.LBandDatumTransX, s.LBandDatumTransY, s.LBandDatumTransZ},
            {s.LBandDatumTransXRate * millimetre, s.LBandDatumTransYRate * millimetre,
                s.LBandDatumTransZRate * millimetre},
            {s.LBandDatumTransRx * arcSecond, s.LBandDatumTransRy * arcSecond, s.LBandDatumTransRz * arcSecond},
            {s.LBandDatumTransRxRate * arcSecond, s.LBandDatumTransRyRate * arcSecond,
                s.LBandDatumTransRzRate * arcSecond},
            s.LBandDatumTransScale * billionth, s.LBandDatumTransScaleRate * billionth};
    case NorthAmerica:
        return DatumShift{1997, {0.9956, -1.9013, -0.5214}, {0.0007, -0.0007, 0.0005},
            {1.2563946545953652e-07, 4.5698537581384965e-08, 5.623353887189521e-08},
            {3.2482516634338983e-10, -3.6700395659991956e-09, -2.4725497736586387e-10}, 6.15e-10, -1.82e-10};
    case Australia:
        return DatumShift{1994, {-0.04591, -0.02985, -0.02037}, {-0.00466, 0.00355, 0.01124},
            {-8.098812542934816e-09, 2.2272340510172134e-09, 9.3840536115562e-09},
            {8.46193799008586e-09, 7.208209810736597e-09, 5.934119456780734e-09}, 7.07e-09, 2.49e-10};
    }
    return std::nullopt;
}

} // namespace

G2DataPosGeod shiftStarFireDatum(
    G2DataPosGeod place, const structLBandG2 &settings, StarFireDatumDirection direction, QDate day)
{
    const std::optional<DatumShift> shift = shiftOf(settings);
    std::array<double, 3> xyz{};
    if (!shift
        || CGPSPosition::LatLonHeightToXyz(place.Latitude, place.Longitude, place.Height, &xyz[0], &xyz[1], &xyz[2])
            != 1)
        return place;
    xyz = TransformDatum(
        *shift, direction == StarFireDatumDirection::ToReceiver, day.year() + day.dayOfYear() / 365.0, xyz);
    CGPSPosition::XyzToLatLonHeight(xyz[0], xyz[1], xyz[2], &place.Latitude, &place.Longitude, &place.Height);
    return place;
}
