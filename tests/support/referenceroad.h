#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QString>

/// Returns the road "Main" as a LandXML file. From station 1000 it runs north: a line of 100, a spiral of 80, a
/// clockwise arc of 100 with radius 200, a spiral and a line. Its profile has a crest at 1220. Its cross-section falls
/// by 2 % over 3.5 and by 4 % over 1.5, with side slopes of 50 % on the right and 25 % on the left. The coordinates
/// were computed with Fresnel integrals.
inline QByteArray referenceRoad(
    const QString &equations = {}, const PntXYZ &start = {1000, 5000, 44}, bool isInFeet = false)
{
    QString file = QStringLiteral(R"(<LandXML version="1.2"><Units>%1</Units>
<Alignments><Alignment name="Main" staStart="1000" length="460"><CoordGeom>
<Line><Start>%10</Start><End>%11</End></Line>
<Spiral rot="cw" spiType="clothoid" length="80" radiusStart="INF" radiusEnd="200">
<Start>%11</Start><PI>%12</PI><End>%13</End></Spiral>
<Curve rot="cw" radius="200"><Start>%13</Start><Center>%14</Center><End>%15</End></Curve>
<Spiral rot="cw" spiType="clothoid" length="80" radiusStart="200" radiusEnd="INF">
<Start>%15</Start><PI>%16</PI><End>%17</End></Spiral>
<Line><Start>%17</Start><End>%18</End></Line></CoordGeom>%2
<Profile><ProfAlign name="Grade"><PVI>1000 %20</PVI><ParaCurve length="200">1200 %21</ParaCurve><PVI>1460 %22</PVI>
</ProfAlign></Profile></Alignment></Alignments>
<GradeModel><GradeSurface name="Street" alignmentRef="Main" surfaceType="finalSurface">)");
    for (const auto &[side, slope] : {std::pair("left", "25"), std::pair("right", "50")})
        file += QStringLiteral(R"(<Zones side="SIDE">
<Zone priority="1" staStart="1000" staEnd="1460" startWidth="3.5" startVertValue="-2" startVertType="slope"/>
<Zone priority="2" staStart="1000" staEnd="1460" startWidth="1.5" startVertValue="-4" startVertType="slope">
<ZoneCutFill staStart="1000" staEnd="1460" cutSlope="SLOPE" fillSlope="SLOPE"/></Zone></Zones>)")
                    .replace("SIDE", side)
                    .replace("SLOPE", slope);
    file += "</GradeSurface></GradeModel></LandXML>";
    file = file.arg(
        isInFeet ? R"(<Imperial linearUnit="USSurveyFoot"/>)" : R"(<Metric linearUnit="meter"/>)", equations);
    constexpr double corners[][2] = {{0.0000000, 0.0000000}, {100.0000000, 0.0000000}, {153.4455090, 0.0000000},
        {179.6805920, 5.3181146}, {139.9467259, 201.3314302}, {268.7902633, 48.3629927}, {289.2640748, 65.6078462},
        {322.4863359, 107.4731516}, {384.6473327, 185.8058426}};
    for (const auto &[north, east] : corners)
        file = file.arg(QString::number(start.y + north, 'f', 7) + ' ' + QString::number(start.x + east, 'f', 7));
    for (const double rise : {0.0, 6.0, 0.8})
        file = file.arg(start.z + rise, 0, 'f', 7);
    return file.toUtf8();
}
