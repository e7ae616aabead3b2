#include "office.h"

#include "site.h"
#include "support/referenceroad.h"

#include <QDir>

namespace week {

namespace {

QByteArray number(double value) { return QByteArray::number(value, 'f', 5); }

QByteArray northEastUp(const PntXYZ &place, char between)
{
    return number(place.y) + between + number(place.x) + between + number(place.z);
}

QByteArray controlList(const Site &site)
{
    QByteArray list;
    for (const Mark &mark : marks::control)
        list += mark.name + (',' + northEastUp(site.inProject(mark.spot), ',')) + ",CTRL\n";
    return list;
}

QByteArray design(const Site &site)
{
    QByteArray surface = R"(<Surfaces><Surface name="Old ground"><Definition surfType="TIN"><Pnts>)";
    for (int id = 0; const Spot &corner : {ground(-99, -99), ground(150, -99), ground(150, 150), ground(-99, 150)})
        surface += "<P id=\"" + QByteArray::number(++id) + "\">" + northEastUp(site.inProject(corner), ' ') + "</P>";
    surface += "</Pnts><Faces><F>1 2 3</F><F>1 3 4</F></Faces></Definition></Surface></Surfaces>";
    return referenceRoad({}, site.inProject(marks::roadStart), !site.isPlain())
        .replace("</LandXML>", surface + "</LandXML>");
}

QByteArray drawing(const Site &site)
{
    QByteArray file = "0\nSECTION\n2\nENTITIES\n0\nPOLYLINE\n8\nPLOT\n66\n1\n70\n9\n";
    for (const Mark &corner : marks::plot) {
        const PntXYZ place = site.inProject(corner.spot);
        file += "0\nVERTEX\n8\nPLOT\n10\n" + number(place.x) + "\n20\n" + number(place.y) + "\n30\n" + number(place.z)
            + "\n70\n32\n";
    }
    return file + "0\nSEQEND\n0\nENDSEC\n0\nEOF\n";
}

} // namespace

void writeOfficeFiles(const Site &site)
{
    const std::pair<const char *, QByteArray> files[] = {{"control.csv", controlList(site)},
        {"design.xml", design(site)}, {"plot.dxf", drawing(site)}, {"codes.csv", "KEY\nCTRL\nNAIL\nTREE\nHEAP\nPLOT\n"},
        {"library.fea",
            "$F1\nKERB,,1,,,,,\n2,Height,2,10,0,0.1,\n3,Kind,2,0,Stone,0,,Concrete,0,,\n300,KIND,1,\n"
            "$F2\nTREE,,1,,,,,\n2,Girth,2,10,0,1,\n"}};
    ASSERT_TRUE(QDir().mkpath(site.officeFile({})));
    for (const auto &[name, bytes] : files) {
        QFile file(site.officeFile(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    }
}

} // namespace week
