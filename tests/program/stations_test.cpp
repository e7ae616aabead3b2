#include "datamodel/points/pointorigin.h"
#include "job/jobstate.h"
#include "project/basischange.h"
#include "stakeoutfixture.h"
#include "survey/roads/ui/roadstakingtools.h"
#include "survey/stakeout/ui/stakebar.h"
#include "survey/stakeout/ui/stkmanager.h"

namespace {

/// An axis of 10 km with straights and arcs, which starts at 1+000, in metres.
constexpr struct {
    double east, north, bulge;
} corners[] = {{500000.000000000, 5600000.000000000, 0}, {502165.063509461, 5601250.000000000, -0.309336249609623},
    {503854.049482255, 5601120.707739751, 0}, {505179.761440407, 5600056.523637251, 0.393626575925633},
    {506267.430959921, 5600136.719635814, 0}, {508170.270543081, 5602190.789138231, 0}};

const QByteArray elements
    = R"(<Line><Start>5600000.000000000 500000.000000000</Start><End>5601250.000000000 502165.063509461</End></Line>
<Curve rot="cw" radius="1500"><Start>5601250.000000000 502165.063509461</Start><Center>5599950.961894323 502915.063509461</Center><End>5601120.707739751 503854.049482255</End></Curve>
<Line><Start>5601120.707739751 503854.049482255</Start><End>5600056.523637251 505179.761440407</End></Line>
<Curve rot="ccw" radius="800"><Start>5600056.523637251 505179.761440407</Start><Center>5600680.388088146 505680.553959230</Center><End>5600136.719635814 506267.430959921</End></Curve>
<Line><Start>5600136.719635814 506267.430959921</Start><End>5602190.789138231 508170.270543081</End></Line>)";

/// Computed with closed formulas for straights and circles, without this program.
constexpr struct {
    double station, offset, east, north;
} places[] = {{1000.00, 0, 500000.0000, 5600000.0000}, {1256.41, 3.5, 500223.8076, 5600125.1739},
    {1512.82, -7.25, 500440.4901, 5600262.6887}, {1769.23, 12, 500672.1727, 5600374.2227},
    {2025.64, 0, 500888.2303, 5600512.8200}, {2282.05, 3.5, 501112.0379, 5600637.9939},
    {2538.46, -7.25, 501328.7204, 5600775.5087}, {2794.87, 12, 501560.4030, 5600887.0427},
    {3051.28, 0, 501776.4606, 5601025.6400}, {3307.69, 3.5, 502000.2682, 5601150.8139},
    {3564.10, -7.25, 502217.8901, 5601287.2821}, {3820.51, 12, 502461.2419, 5601368.0681},
    {4076.92, 0, 502707.2559, 5601436.4975}, {4333.33, 3.5, 502962.8754, 5601446.6979},
    {4589.74, -7.25, 503218.7825, 5601427.2943}, {4846.15, 12, 503458.4630, 5601336.1915},
    {5102.56, 0, 503692.4015, 5601233.8281}, {5358.97, 3.5, 503897.8451, 5601081.0637},
    {5615.38, -7.25, 504104.5309, 5600928.9366}, {5871.79, 12, 504292.4369, 5600753.4146},
    {6128.20, 0, 504499.9052, 5600602.2623}, {6384.61, 3.5, 504697.6705, 5600439.0226},
    {6641.02, -7.25, 504904.3563, 5600286.8955}, {6897.43, 12, 505092.2623, 5600111.3735},
    {7153.84, 0, 505308.2235, 5599972.3132}, {7410.25, 3.5, 505549.6959, 5599887.6155},
    {7666.66, -7.25, 505804.4453, 5599897.3788}, {7923.07, 12, 506053.6709, 5599959.1893},
    {8179.48, 0, 506253.2943, 5600121.8467}, {8435.89, 3.5, 506430.3060, 5600307.3891},
    {8692.30, -7.25, 506596.6724, 5600502.7961}, {8948.71, 12, 506785.0466, 5600677.8155},
    {9205.12, 0, 506950.4960, 5600874.0719}, {9461.53, 3.5, 507127.3161, 5601059.7948},
    {9717.94, -7.25, 507293.6825, 5601255.2017}, {9974.35, 12, 507482.0568, 5601430.2211},
    {10230.76, 0, 507647.5061, 5601626.4776}, {10487.17, 3.5, 507824.3263, 5601812.2004},
    {10743.58, -7.25, 507990.6926, 5602007.6074}, {10999.99, 12, 508179.0669, 5602182.6268}};

QByteArray landXml()
{
    return R"(<LandXML version="1.2"><Units><Metric linearUnit="meter"/></Units><Alignments>
<Alignment name="Axis" staStart="1000"><CoordGeom>)"
        + elements + "</CoordGeom></Alignment></Alignments></LandXML>";
}

QByteArray dxf()
{
    QByteArray text = "0\nSECTION\n2\nHEADER\n9\n$INSUNITS\n70\n6\n0\nENDSEC\n0\nSECTION\n2\nENTITIES\n"
                      "0\nPOLYLINE\n8\nAXIS\n66\n1\n70\n0\n";
    for (const auto &[east, north, bulge] : corners)
        text += "0\nVERTEX\n8\nAXIS\n10\n" + QByteArray::number(east, 'f', 9) + "\n20\n"
            + QByteArray::number(north, 'f', 9) + "\n42\n" + QByteArray::number(bulge, 'f', 15) + '\n';
    return text + "0\nSEQEND\n0\nENDSEC\n0\nEOF\n";
}

struct Stations : StakeoutByFake {
    void begin(const QString &name, ProjectKind trial, double factor)
    {
        program.newProject(name, trial);
        UnitChoice units = bench.project.units();
        units.scaleFactor = factor;
        ASSERT_FALSE(bench.project.changeBasis({.units = units}));
        if (!fake) {
            fake = std::make_unique<FakeInstrument>(InstrumentKind::GnssRover);
            tools.addKind({.type = fake->kind(), .caption = "Fake", .instrument = fake.get(), .readout = [] {
                               return std::vector<CObservationToolbar::Page>(1);
                           }});
        }
        tools.setKind(fake->kind());
    }
    void import(const QString &kind, const QByteArray &content)
    {
        QFile written(bench.project.place().file("_office." + QString(kind == "Import DXF" ? "dxf" : "xml")));
        ASSERT_TRUE(written.open(QIODevice::WriteOnly) && written.write(content) > 0);
        written.close();
        hand.menu("Import and export", kind).at(kind).then([this, path = written.fileName()] {
            program.chooseFile(path);
        });
        hand.tap("Open");
        if (bench.units.GetDistanceUnits() != unit::Metre)
            kind == "Import DXF" ? hand.at(kind)
                                       .see("many programs")
                                       .tap("Continue")
                                       .at("Map layers")
                                       .select("Unit in the file", "Metres")
                                 : hand.at(kind).see("converted").tap("Continue");
        hand.at("Map layers").tap("Done").at({});
    }
    /// Checks the positions along the line that is being staked.
    void expectPlaces(const char *source)
    {
        const StakeTarget &target = ToolBar::of<CStakeBar>(bench).controller().target();
        ASSERT_TRUE(target.line);
        const double unit = bench.units.fromMetres(1);
        for (const auto &[station, offset, east, north] : places) {
            const auto place = target.line->PointAtStation(station * unit, offset * unit);
            ASSERT_TRUE(place) << source << ' ' << station;
            EXPECT_LT(std::hypot(place->x / unit - east, place->y / unit - north), 0.001) << source << ' ' << station;
        }
    }
};

TEST_F(Stations, OfOneAxisAreTheSamePlacesForEverybody)
{
    for (const auto &[trial, factor] : {std::pair(ProjectKind::Plain, 1.0), {ProjectKind::Plain, 0.9996},
             {ProjectKind::Awkward, 1.0}, {ProjectKind::Awkward, 0.9996}}) {
        const QString name = QStringLiteral("Axis %1 %2").arg(int(trial)).arg(factor);
        SCOPED_TRACE(name.toStdString());
        begin(name, trial, factor);
        const double unit = bench.units.fromMetres(1);
        import("Import DXF", dxf());
        hand.menu("Stake out", "Line or arc").tapMap({501082.5317547305 * unit, 5600625 * unit}).tap("Use");
        hand.at("Stake line")
            .picture("stations-" + QString::number(factor))
            .enter("Start station", QString::number(1000 * unit, 'f', 9));
        hand.press(Qt::Key_Tab).enter("Station", QString::number(4000 * unit, 'f', 9)).press(Qt::Key_Tab).tap("Stake");
        hand.at({}).then([this] { expectPlaces("drawing"); });
        hand.tap("Stop").at("Stake line").tap("Cancel").at("Menu").tap("Map");
        import("Import LandXML", landXml());
        hand.then([this] { StakeAlignment(bench, "Axis"); }).at("Stake Axis").tap("Stake").at({});
        hand.then([this] { expectPlaces("LandXML"); }).tap("Stop").at("Stake Axis").tap("Done");
        ASSERT_TRUE(run());
    }
}

} // namespace
