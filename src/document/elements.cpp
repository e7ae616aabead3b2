#include "document/elements.h"

#include "datamodel/lxdoc.h"
#include "datamodel/roads/profiles.h"
#include "datamodel/surfaces.h"
#include "document/parcelsqm.h"
#include "document/qmcollections.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/grademodelqm.h"

#include <algorithm>
#include <string_view>

namespace {

struct ElementMaker {
    std::string_view name;
    std::unique_ptr<Object> (*make)();
};

template <class T> std::unique_ptr<Object> make() { return std::make_unique<T>(); }
template <const char *name> std::unique_ptr<Object> makeGroup() { return std::make_unique<GroupElement>(name); }
template <const char *name> std::unique_ptr<Object> makeLength()
{
    return std::make_unique<ValueElement>(name, AttributeKind::length);
}
template <const char *name> std::unique_ptr<Object> makeNumber()
{
    return std::make_unique<ValueElement>(name, AttributeKind::number);
}

constexpr char alignPIs[] = "AlignPIs", alignPI[] = "AlignPI", inSpiral[] = "InSpiral", connSpiral[] = "ConnSpiral",
               outSpiral[] = "OutSpiral", curve1[] = "Curve1", curve2[] = "Curve2", breaklines[] = "Breaklines",
               boundaries[] = "Boundaries", contours[] = "Contours", station[] = "Station",
               beginRunoutSta[] = "BeginRunoutSta", beginRunoffSta[] = "BeginRunoffSta",
               fullSuperSta[] = "FullSuperSta", fullSuperelev[] = "FullSuperelev", runoffSta[] = "RunoffSta",
               startofRunoutSta[] = "StartofRunoutSta", endofRunoutSta[] = "EndofRunoutSta";

// Sorted by name, for binary search.
constexpr ElementMaker makers[] = {
    {"AlignPI", makeGroup<alignPI>},
    {"AlignPIs", makeGroup<alignPIs>},
    {"Alignment", make<AlignmentQM>},
    {"Alignments", make<Alignments>},
    {"Application", make<Application>},
    {"BeginRunoffSta", makeLength<beginRunoffSta>},
    {"BeginRunoutSta", makeLength<beginRunoutSta>},
    {"Boundaries", makeGroup<boundaries>},
    {"Boundary", make<Boundary>},
    {"Breakline", make<Breakline>},
    {"Breaklines", makeGroup<breaklines>},
    {"Center", make<Center>},
    {"CgPoints", make<CgPoints>},
    {"Chain", make<Chain>},
    {"CircCurve", make<CircCurve>},
    {"ConnSpiral", makeGroup<connSpiral>},
    {"Contour", make<Contour>},
    {"Contours", makeGroup<contours>},
    {"CoordGeom", make<CoordGeomQM>},
    {"CrossSect", make<CrossSectQM>},
    {"CrossSectSurf", make<CrossSectSurfQM>},
    {"CrossSects", make<CrossSectsQM>},
    {"Curve", make<CurveQM>},
    {"Curve1", makeGroup<curve1>},
    {"Curve2", makeGroup<curve2>},
    {"DataPoints", make<DataPoints>},
    {"Definition", make<Definition>},
    {"End", make<End>},
    {"EndofRunoutSta", makeLength<endofRunoutSta>},
    {"Faces", make<Faces>},
    {"Feature", make<LXFeature>},
    {"FullSuperSta", makeLength<fullSuperSta>},
    {"FullSuperelev", makeNumber<fullSuperelev>},
    {"GradeModel", make<GradeModelQM>},
    {"GradeSurface", make<GradeSurfaceQM>},
    {"Imperial", make<Imperial>},
    {"InSpiral", makeGroup<inSpiral>},
    {"IrregularLine", make<IrregularLine>},
    {"Line", make<LineQM>},
    {"Location", make<Location>},
    {"Metric", make<Metric>},
    {"OutSpiral", makeGroup<outSpiral>},
    {"PI", make<POI>},
    {"PVI", make<PVI>},
    {"ParaCurve", make<ParaCurve>},
    {"Parcel", make<ParcelQM>},
    {"Parcels", make<ParcelsQM>},
    {"PlanFeature", make<PlanFeatureQM>},
    {"PlanFeatures", make<PlanFeaturesQM>},
    {"PntList2D", make<PntList2D>},
    {"PntList3D", make<PntList3D>},
    {"Pnts", make<LXPnts>},
    {"ProfAlign", make<ProfAlignQM>},
    {"ProfSurf", make<ProfSurf>},
    {"Profile", make<Profile>},
    {"Project", make<Project>},
    {"Roadway", make<Roadway>},
    {"Roadways", make<Roadways>},
    {"RunoffSta", makeLength<runoffSta>},
    {"SourceData", make<SourceDataQM>},
    {"Spiral", make<SpiralQM>},
    {"StaEquation", make<StaEquation>},
    {"Start", make<Start>},
    {"StartofRunoutSta", makeLength<startofRunoutSta>},
    {"Station", makeLength<station>},
    {"Superelevation", make<SuperelevationEntry>},
    {"Surface", make<Surface>},
    {"Surfaces", make<Surfaces>},
    {"Units", make<Units>},
    {"UnsymParaCurve", make<UnsymParaCurve>},
    {"Zone", make<Zone>},
    {"ZoneCrossSectStructure", make<ZoneCrossSectStructure>},
    {"ZoneCutFill", make<ZoneCutFill>},
    {"ZoneHinge", make<ZoneHinge>},
    {"ZoneMaterial", make<ZoneMaterial>},
    {"ZoneSlope", make<ZoneSlope>},
    {"ZoneWidth", make<ZoneWidth>},
    {"Zones", make<ZonesQM>},
};
static_assert(
    std::is_sorted(std::begin(makers), std::end(makers), [](const auto &a, const auto &b) { return a.name < b.name; }));

} // namespace

std::unique_ptr<Object> newElement(QByteArrayView &name)
{
    const std::string_view wanted(name.data(), std::size_t(name.size()));
    auto maker = std::lower_bound(
        std::begin(makers), std::end(makers), wanted, [](const auto &m, auto n) { return m.name < n; });
    if (maker == std::end(makers) || maker->name != wanted) {
        // Some programs write element names with other capitals.
        maker = std::find_if(std::begin(makers), std::end(makers), [&](const auto &m) {
            return m.name.size() == wanted.size()
                && qstrnicmp(m.name.data(), m.name.size(), name.data(), name.size()) == 0;
        });
    }
    if (maker == std::end(makers))
        return nullptr;
    name = QByteArrayView(maker->name.data(), qsizetype(maker->name.size()));
    return maker->make();
}
