#include "datamodel/xml/fstream.h"
#include "document/landxml.h"
#include "document/points/cgpointsqm.h"
#include "foundation/text.h"
#include "units/unitcodes.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QFile>
#include <QTemporaryDir>

namespace {

const QByteArray head
    = "<?xml version=\"1.0\"?>\n<LandXML xmlns=\"http://www.landxml.org/schema/LandXML-1.2\" version=\"1.2\">\n";
const QByteArray metres = "<Units><Metric linearUnit=\"meter\" areaUnit=\"squareMeter\" volumeUnit=\"cubicMeter\""
                          " angularUnit=\"decimal degrees\" directionUnit=\"decimal degrees\"/></Units>\n";
const QByteArray feet = "<Units><Imperial linearUnit=\"foot\" areaUnit=\"acre\" volumeUnit=\"cubicYard\""
                        " angularUnit=\"decimal dd.mm.ss\" directionUnit=\"radians\"/></Units>\n";

struct Reading {
    std::unique_ptr<LXDocQM> document;
    QString failure;
};

Reading read(QByteArray file)
{
    QBuffer buffer(&file);
    buffer.open(QIODevice::ReadOnly);
    LandXML reader;
    const auto failure = reader.Parse(buffer, "file.xml");
    return {reader.takeDocument(), failure ? failure->text : QString()};
}

QByteArray xmlOf(const Object &object)
{
    QByteArray xml;
    {
        FStream out(xml);
        object.toXml(out);
    }
    return xml;
}

/// Returns the document as XML, without its header.
QByteArray contentOf(const LXDocQM &document)
{
    const QByteArray xml = xmlOf(document);
    return xml.mid(xml.indexOf('>', xml.indexOf("<LandXML")) + 1);
}

} // namespace

TEST(LandXML, AnyPrefixMayStandForItsNamespace)
{
    const Reading reading = read(head + metres
        + "<Alignments><Alignment name='A' staStart='0' xmlns:l='http://www.landxml.org/schema/LandXML-1.2'>"
          "<l:StaEquation staAhead='5350' staInternal='876'/><l:Odd><l:More/></l:Odd>"
          "<l:StaEquation xmlns:l='urn:other' staAhead='1' staInternal='2'></l:StaEquation>"
          "</Alignment></Alignments></LandXML>");
    ASSERT_TRUE(reading.failure.isEmpty()) << qPrintable(reading.failure);
    const QByteArray xml = xmlOf(*reading.document);
    EXPECT_EQ(xml.count("<StaEquation"), 1) << xml.constData();
    EXPECT_EQ(xml.count("<l:StaEquation"), 1);
    EXPECT_TRUE(read(xml).failure.isEmpty());
}

TEST(LandXML, AnotherUnitOfAreaHidesOnlyAreas)
{
    const Reading reading = read(head + metres + "<CoordinateSystem epsgCode='25832'/><Odd area='2'/></LandXML>");
    LXDocQM project;
    project.EnsureUnits(unit::Metre);
    reading.document->convertTo(*project.units().first());
    const QByteArray xml = xmlOf(*reading.document);
    ASSERT_EQ(xml.count("<quillmark:Kept"), 1) << xml.constData();
    EXPECT_LT(xml.indexOf("<CoordinateSystem"), xml.indexOf("<quillmark:Kept"));
}

TEST(LandXML, EveryKindOfElementComesBackAsItWas)
{
    const QByteArray content[] = {
        "<Project name=\"P\"><Feature code=\"c\"><Property label=\"a\" value=\"1 &lt; 2\"/></Feature></Project>",
        "<CgPoints name=\"set\"><CgPoint name=\"1\" pntRef=\"7\" oID=\"x\" pntSurv=\"control\">1 2 3</CgPoint><CgPoint "
        "name=\"1\">5 6</CgPoint>"
        "<CgPoint>7 8</CgPoint><CgPoints name=\"inner\"><CgPoint name=\"9\">1 1</CgPoint></CgPoints></CgPoints>",
        "<Alignments><Alignment name=\"A\" length=\"10.5\" staStart=\"0\"><Start>1 2</Start><CoordGeom>"
        "<Line dir=\"45\" length=\"3\"><Start>1 2</Start><End pntRef=\"1\"></End></Line>"
        "<Spiral length=\"10\" radiusEnd=\"100\" radiusStart=\"INF\" rot=\"cw\" spiType=\"clothoid\"><Start>1 "
        "2</Start><PI>3 4</PI><End>5 6</End></Spiral>"
        "<Curve rot=\"ccw\" radius=\"100\"><Start>1 2</Start><Center>3 4</Center><End>5 6</End></Curve>"
        "<IrregularLine><Start>1 2</Start><End>3 4</End><PntList2D>1 2 3 4</PntList2D></IrregularLine>"
        "<Chain code=\"K\">1 2 3</Chain></CoordGeom><StaEquation staAhead=\"200\" staBack=\"100\" "
        "staInternal=\"100\"></StaEquation>"
        "<Profile><ProfSurf name=\"S\"><PntList2D>0 10 5 11</PntList2D></ProfSurf><ProfAlign name=\"D\"><PVI>0 10</PVI>"
        "<ParaCurve length=\"20\">50 12</ParaCurve><UnsymParaCurve lengthIn=\"5\" lengthOut=\"6\">70 "
        "13</UnsymParaCurve>"
        "<CircCurve length=\"20\" radius=\"500\">90 12</CircCurve></ProfAlign></Profile>"
        "<CrossSects calcMethod=\"Prismoidal\"><CrossSect sta=\"0\" areaCut=\"5\" sectType=\"t\"><CrossSectSurf "
        "name=\"S\">"
        "<PntList2D>-5 10 5 11</PntList2D></CrossSectSurf></CrossSect></CrossSects>"
        "<Superelevation "
        "staStart=\"0\"><FullSuperSta>5</FullSuperSta><FullSuperelev>4</FullSuperelev></Superelevation></Alignment></"
        "Alignments>",
        "<GradeModel name=\"G\"><GradeSurface alignmentRef=\"A\" surfaceType=\"finalSurface\"><Zones side=\"right\">"
        "<Zone priority=\"1\" category=\"road surface\" staStart=\"0\" startWidth=\"3.5\" startVertValue=\"-2\" "
        "startVertType=\"slope\">"
        "<ZoneWidth staStart=\"0\" staEnd=\"9\" startWidth=\"3\"></ZoneWidth><ZoneMaterial staStart=\"0\" staEnd=\"9\" "
        "material=\"soil\"></ZoneMaterial>"
        "</Zone><ZoneHinge staStart=\"0\" staEnd=\"1\" hingeType=\"center\" "
        "zonePriorityRef=\"1\"></ZoneHinge></Zones></GradeSurface></GradeModel>",
        "<Parcels><Parcel name=\"L1\" area=\"500\" owner=\"B &amp; C\" class=\"lease\" state=\"created\"><Center>5 "
        "5</Center>"
        "<CoordGeom><Line><Start>1 2</Start><End>3 4</End></Line></CoordGeom></Parcel></Parcels>",
        "<PlanFeatures name=\"F\"><PlanFeature name=\"kerb\"><CoordGeom><Line><Start>1 2</Start><End>3 "
        "4</End></Line></CoordGeom></PlanFeature>"
        "<PlanFeature name=\"kerb\"><Location>1 2</Location></PlanFeature></PlanFeatures>",
        "<Roadways><Roadway name=\"R\" alignmentRefs=\"A\" roadTerrain=\"flat\"><Speeds/></Roadway></Roadways>",
        "<Surfaces><Surface name=\"S\"><SourceData><Breaklines><Breakline brkType=\"standard\"><PntList3D>1 2 3 4 5 "
        "6</PntList3D></Breakline>"
        "</Breaklines></SourceData><Definition surfType=\"TIN\" area2DSurf=\"3\"><Pnts><P id=\"7\">1 2 3</P><P "
        "id=\"3\" code=\"K\">4 5 6</P>"
        "<P id=\"4000000000\">7 8</P></Pnts><Faces name=\"f\"><F>7 3 4000000000</F><F i=\"1\" n=\"1 0 0\">3 7 "
        "4000000000</F><F>1 2 3 4</F>"
        "</Faces></Definition></Surface></Surfaces>",
        "<PipeNetworks a=\"&quot;\"><PipeNetwork>text<b/>more</PipeNetwork></PipeNetworks>",
    };
    for (const QByteArray &element : content) {
        SCOPED_TRACE(element.constData());
        const Reading reading = read(head + metres + element + "</LandXML>");
        ASSERT_TRUE(reading.document) << reading.failure.toStdString();
        EXPECT_TRUE(contentOf(*reading.document).contains(element)) << contentOf(*reading.document).constData();
    }
}

TEST(LandXML, NamesOfAnyKindSurvive)
{
    const QString names[] = {"A & B", "<1>", "\"x\" 'y'", QString::fromUtf8("Pré-fleuri"), QString::fromUtf8("Точка 7"),
        QString(200, 'n'), "two  blanks", "tab\there", QString::fromUtf8("😀"), " edge "};
    LXDocQM document;
    document.EnsureUnits(unit::Metre);
    auto set = document.newPointSet();
    auto chain = std::make_unique<Chain>();
    std::vector<QString> refs;
    for (const QString &name : names) {
        auto point = set->newPoint();
        point->setName(name);
        point->setNorthing(1);
        point->setEasting(2);
        set->points().append(std::move(point));
        refs.push_back(name);
    }
    chain->setPointRefs(refs);
    document.cgPoints().append(std::move(set));
    auto alignments = std::make_unique<Alignments>();
    alignments->Alignment()
        .append(std::make_unique<Alignment>())
        ->coordGeom()
        .append(std::make_unique<CoordGeom>())
        ->GeomList()
        .append(std::move(chain));
    document.alignments().append(std::move(alignments));

    const Reading back = read(xmlOf(document));
    ASSERT_TRUE(back.document) << back.failure.toStdString();
    for (const QString &name : names)
        EXPECT_TRUE(back.document->FindPoint(name)) << name.toStdString();
    const auto line = dynamic_cast<Chain *>(
        back.document->alignments().first()->Alignment().first()->coordGeom().first()->GeomList().first());
    ASSERT_TRUE(line);
    EXPECT_EQ(line->pointRefs(), refs);
}

TEST(LandXML, BrokenFilesNameTheLineAndChangeNothing)
{
    const QByteArray start = head + metres; // three lines, so that the rest begins on the fourth
    QByteArray deep = start;
    for (int i = 0; i < 100000; ++i)
        deep += "<Parcels>";
    const struct {
        const char *name;
        QByteArray file;
        const char *line;
    } rows[] = {
        {"truncated", start + "<CgPoints>\n<CgPoint name=\"1\">1 2", "line 5"},
        {"wrong nesting", start + "<CgPoints><CgPoint></CgPoints></CgPoint></LandXML>", "line 4"},
        {"too large", start + "<CgPoints><CgPoint name=\"1\">1e999 2</CgPoint></CgPoints></LandXML>", "line 4"},
        {"too large attribute", start + "<Alignments><Alignment name=\"1\" length=\"-1e999\"/></Alignments></LandXML>",
            "line 4"},
        {"no number", start + "<CgPoints><CgPoint name=\"1\">1 east</CgPoint></CgPoints></LandXML>", "line 4"},
        {"point without id",
            start
                + "<Surfaces><Surface name=\"a\"><Definition surfType=\"TIN\"><Pnts><P>1 2 "
                  "3</P></Pnts></Definition></Surface></Surfaces></LandXML>",
            "line 4"},
        {"face of two",
            start
                + "<Surfaces><Surface name=\"a\"><Definition surfType=\"TIN\"><Faces><F>1 "
                  "2</F></Faces></Definition></Surface></Surfaces></LandXML>",
            "line 4"},
        {"no units", head + "<CgPoints/></LandXML>", "line 2"},
        {"unknown unit", head + "<Units>\n<Metric linearUnit=\"furlong\"/></Units></LandXML>", "line 3"},
        {"other file", "<gpx><wpt/></gpx>", "line 1"},
        {"empty", "", "line 1"},
        {"too deep", deep, "line 4"},
        {"entities",
            "<!DOCTYPE LandXML [<!ENTITY a \"" + QByteArray(1000, 'a') + "\"><!ENTITY b \""
                + QByteArray("&a;").repeated(1000) + "\"><!ENTITY c \"" + QByteArray("&b;").repeated(1000)
                + "\">]>\n<LandXML>&c;</LandXML>",
            "line "},
    };
    QTemporaryDir folder;
    const QString path = folder.filePath("broken.xml");
    LXDocQM project;
    project.EnsureUnits(unit::Metre);
    project.take(read(start + "<CgPoints><CgPoint name=\"1\">1 2</CgPoint></CgPoints></LandXML>").document);
    const QByteArray before = xmlOf(project);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(row.file) == row.file.size());
        file.close();
        const auto failure = LandXML().Load(path, project);
        ASSERT_TRUE(failure);
        EXPECT_TRUE(failure->text.contains(row.line)) << failure->text.toStdString();
        EXPECT_TRUE(failure->text.contains("broken.xml"));
        EXPECT_EQ(xmlOf(project), before);
    }
    EXPECT_TRUE(LandXML().Load(folder.filePath("missing.xml"), project));
}

TEST(LandXML, APointWithoutReadableElevationHasNone)
{
    const Reading reading = read(head + metres
        + "<CgPoints><CgPoint name=\"A\">1 2 n/a</CgPoint><CgPoint name=\"B\">1 2 3</CgPoint><CgPoint>1 2 "
          "-</CgPoint></CgPoints></LandXML>");
    ASSERT_TRUE(reading.document) << reading.failure.toStdString();
    EXPECT_EQ(reading.document->FindPoint("A")->getEasting(), 2);
    EXPECT_FALSE(isDefined(reading.document->FindPoint("A")->getElevation()));
    EXPECT_EQ(reading.document->unreadElevations, QStringList({"A", "CgPoint"}));
}

TEST(LandXML, ReadsTheFilesOwnLetters)
{
    const auto file = [](const QByteArray &declaration, const QByteArray &name) {
        return declaration + "<LandXML>" + metres + "<CgPoints><CgPoint name=\"" + name
            + "\">1 2</CgPoint></CgPoints></LandXML>";
    };
    const QByteArray utf16 = [&] {
        const QString text = QString::fromUtf8(file("<?xml version=\"1.0\" encoding=\"UTF-16\"?>", "é"));
        return QByteArray("\xFF\xFE") + QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2);
    }();
    const struct {
        const char *name;
        QByteArray file;
        const char *point;
    } rows[] = {
        {"UTF-8 undeclared", file("", "é"), "é"},
        {"undeclared code page", file("", "\xE9\x80"), "é€"},
        {"declared Latin 1", file("<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>", "\xE9"), "é"},
        {"declared Cyrillic", file("<?xml version=\"1.0\" encoding=\"windows-1251\"?>", "\xD2\xEE\xF7\xEA\xE0"),
            "Точка"},
        {"UTF-16", utf16, "é"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const Reading reading = read(row.file);
        ASSERT_TRUE(reading.document) << reading.failure.toStdString();
        EXPECT_TRUE(reading.document->FindPoint(QString::fromUtf8(row.point)));
    }
}

TEST(LandXML, LeavesOutNamesThatCouldNotBeReadAgain)
{
    const Reading reading = read("<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?><LandXML>" + metres
        + "<CgPoints><CgPoint name=\"1\" n\xBA=\"7\" \xE9tat=\"a\">1 2</CgPoint></CgPoints>"
          "<Odd n\xBA=\"7\" b=\"c\"><n\xBA>text<More/></n\xBA><Kept/></Odd></LandXML>");
    ASSERT_TRUE(reading.document) << reading.failure.toStdString();
    const QByteArray xml = xmlOf(*reading.document);
    EXPECT_TRUE(xml.contains("<Odd b=\"c\"><Kept/></Odd>")) << xml.constData();
    EXPECT_TRUE(xml.contains("état=\"a\"")) << xml.constData();
    const Reading again = read(xml);
    ASSERT_TRUE(again.document) << again.failure.toStdString();
    EXPECT_TRUE(again.document->FindPoint("1"));
}

TEST(LandXML, AcceptsPrefixesLetterCaseAndForeignNamespaces)
{
    const Reading reading = read(
        "<lx:LandXML xmlns:lx=\"http://www.landxml.org/schema/LandXML-1.1\" xmlns:x=\"urn:other\" version=\"1.1\">"
        "<lx:units><lx:METRIC linearunit=\"meter\"/></lx:units><lx:CGPOINTS><lx:cgpoint NAME=\"1\" x:c=\"r\">1 "
        "2</lx:cgpoint>"
        "<x:CgPoint>odd</x:CgPoint></lx:CGPOINTS></lx:LandXML>");
    ASSERT_TRUE(reading.document) << reading.failure.toStdString();
    EXPECT_EQ(reading.document->edition(), "1.1");
    const QByteArray xml = xmlOf(*reading.document);
    EXPECT_TRUE(
        xml.contains("<CgPoints><CgPoint name=\"1\" x:c=\"r\">1 2</CgPoint><x:CgPoint>odd</x:CgPoint></CgPoints>"))
        << xml.constData();
    EXPECT_TRUE(xml.contains("xmlns:x=\"urn:other\""));
    EXPECT_TRUE(read(xml).document);
}

TEST(LandXML, BringsFilesToTheProjectsUnits)
{
    LXDocQM project;
    project.EnsureUnits(unit::Metre);
    const Reading reading = read(head + feet
        + "<CgPoints><CgPoint name=\"1\" northingStdError=\"0.1\">100 200 10</CgPoint></CgPoints>"
          "<Alignments><Alignment name=\"A\" length=\"100\" staStart=\"1000\"><CoordGeom><Curve rot=\"cw\" "
          "radius=\"100\" delta=\"12.3000\" dirStart=\"1.5707963267948966\">"
          "<Start>100 0</Start></Curve><Spiral radiusStart=\"INF\" radiusEnd=\"100\"/></CoordGeom><Cant "
          "gauge=\"4.7\"/></Alignment></Alignments>"
          "<GradeModel name=\"g\"><GradeSurface><Zones><Zone startWidth=\"10\" startVertValue=\"-2\" "
          "startVertType=\"slope\" endVertValue=\"10\" "
          "endVertType=\"vertDistance\"/><Zone startVertValue=\"10\" "
          "endVertType=\"vertDistance\"/></Zones></GradeSurface></GradeModel>"
          "<Parcels><Parcel name=\"L\" area=\"1\"/></Parcels>"
          "<Surfaces><Surface name=\"S\"><Definition surfType=\"TIN\"><Pnts><P id=\"1\">100 200 "
          "10</P></Pnts></Definition></Surface></Surfaces></LandXML>");
    ASSERT_TRUE(reading.document) << reading.failure.toStdString();
    project.take(std::make_unique<LXDocQM>());
    project.take(read(xmlOf(*reading.document)).document);

    const CgPoint *point = project.FindPoint("1");
    ASSERT_TRUE(point);
    EXPECT_DOUBLE_EQ(point->getNorthing(), 30.48);
    EXPECT_DOUBLE_EQ(point->getElevation(), 3.048);
    EXPECT_DOUBLE_EQ(point->getNorthingStdError(), 0.03048);
    const Alignment *alignment = project.FindAlignment("A");
    ASSERT_TRUE(alignment);
    EXPECT_DOUBLE_EQ(alignment->getStaStart(), 304.8);
    const auto elements = alignment->coordGeom().first()->GeomList().list();
    const auto curve = dynamic_cast<Curve *>(elements.at(0));
    EXPECT_DOUBLE_EQ(curve->getRadius(), 30.48);
    EXPECT_DOUBLE_EQ(curve->getDelta(), 12.5) << "12 degrees 30 minutes";
    EXPECT_DOUBLE_EQ(curve->getDirStart(), 90);
    EXPECT_DOUBLE_EQ(curve->getStart()->getNorthing(), 30.48);
    EXPECT_TRUE(dynamic_cast<Spiral *>(elements.at(1))->radiusStartIsInfinite());
    const auto zones = project.gradeModels().first()->gradeSurfaces().first()->zones().first()->zone().list();
    const Zone *zone = zones.at(0);
    EXPECT_DOUBLE_EQ(zones.at(1)->getStartVertValue(), 3.048) << "of the type that its end names";
    EXPECT_DOUBLE_EQ(zone->getStartWidth(), 3.048);
    EXPECT_DOUBLE_EQ(zone->getStartVertValue(), -2) << "percent";
    EXPECT_DOUBLE_EQ(zone->getEndVertValue(), 3.048);
    EXPECT_NEAR(project.parcels().first()->parcels().first()->getArea(), 0.40468564224, 1e-12) << "hectares";
    EXPECT_DOUBLE_EQ(
        project.surfaces().first()->surfaces().first()->getDefinition()->getPnts()->points().front().easting, 60.96);
    EXPECT_TRUE(xmlOf(*alignment).contains("<quillmark:Kept linearUnit=\"foot\""))
        << "a number that could not be changed names its unit";
}

TEST(LandXML, ProjectTakesOverEachThingOnce)
{
    const QByteArray file = head + metres
        + "<CgPoints><CgPoint name=\"1\">1 2</CgPoint></CgPoints><Alignments><Alignment name=\"A\" length=\"1\" "
          "staStart=\"0\"/>"
          "<Feature code=\"x\"/></Alignments><GradeModel name=\"G\"/><Surfaces><Surface "
          "name=\"S\"/></Surfaces><Survey><a/></Survey></LandXML>";
    LXDocQM project;
    project.EnsureUnits(unit::Metre);
    EXPECT_TRUE(project.take(read(file).document).isEmpty());
    const QByteArray once = contentOf(project);
    EXPECT_TRUE(project.take(read(file).document).isEmpty());
    EXPECT_EQ(contentOf(project), once);

    QByteArray changed = file;
    changed.replace("staStart=\"0\"", "staStart=\"500\"").replace("1 2<", "3 4<");
    EXPECT_EQ(project.take(read(changed).document), QStringList({"1", "A"}));
    EXPECT_EQ(contentOf(project), once);
}

TEST(LandXML, PointsBecomeTheProjectsKindAndAreWrittenAsTheyWere)
{
    struct Design : LXDocQM {
        std::unique_ptr<CgPoints> newPointSet() override { return std::make_unique<CgPointsQM>(); }
    } project;
    project.EnsureUnits(unit::Metre);
    const QByteArray points = "<CgPoints name=\"s\"><CgPoint name=\"1\" oID=\"x\">1 2</CgPoint></CgPoints>";
    project.take(read(head + metres + points + "</LandXML>").document);
    project.take(
        read(head + metres + "<CgPoints name=\"s\"><CgPoint name=\"2\">3 4</CgPoint></CgPoints></LandXML>").document);
    EXPECT_TRUE(dynamic_cast<const CgPointQM *>(project.FindPoint("1")));
    EXPECT_TRUE(dynamic_cast<const CgPointQM *>(project.FindPoint("2")));
    EXPECT_TRUE(
        contentOf(project).contains("<CgPoint name=\"1\" oID=\"x\">1 2</CgPoint><CgPoint name=\"2\">3 4</CgPoint>"));
    EXPECT_TRUE(contentOf(project).contains("linearUnit=\"meter\"")) << "unit 2 of the geometry routines is the metre";
}

TEST(LandXML, TwoMeaningsOfAPrefixStayApart)
{
    const auto file = [](const QByteArray &meaning, const QByteArray &set) {
        return "<LandXML xmlns:x=\"" + meaning + "\">" + metres + "<CgPoints name=\"" + set
            + "\"><x:a/></CgPoints><x:b x:c=\"1\"/></LandXML>";
    };
    LXDocQM project;
    project.take(read(file("urn:one", "1")).document);
    project.take(read(file("urn:two", "2")).document);
    const QByteArray xml = xmlOf(project);
    EXPECT_TRUE(xml.contains("<CgPoints name=\"2\" xmlns:x=\"urn:two\"><x:a/>")) << xml.constData();
    EXPECT_TRUE(xml.contains("<x:b xmlns:x=\"urn:two\" x:c=\"1\"/>")) << xml.constData();
}

TEST(LandXML, HexagonPointsAreReadAndKept)
{
    const Reading reading = read(head + metres
        + "<HexagonLandXML xmlns=\"http://xml.hexagon.com/schema/HeXML-1.8\"><Point "
          "uniqueID=\"H1\"><Coordinates><Local>"
          "<Grid e=\"2\" n=\"1\" hghthO=\"3\" hghtE=\"50\"/></Local></Coordinates><PointCode "
          "code=\"TREE\"/></Point><Point uniqueID=\"H2\"/>"
          "</HexagonLandXML></LandXML>");
    ASSERT_TRUE(reading.document) << reading.failure.toStdString();
    const CHexPointCollection &points = reading.document->hexPoints();
    ASSERT_EQ(points.GetCount(), 2u);
    EXPECT_EQ(points.GetAt(0)->GetCode(), "TREE");
    EXPECT_EQ(points.GetAt(0)->GetNorthing(), "1");
    EXPECT_EQ(points.GetAt(0)->GetHeightE(), "50");
    EXPECT_EQ(points.GetAt(1)->GetEasting(), "");
    EXPECT_EQ(points.GetAt(2), nullptr);
    EXPECT_TRUE(contentOf(*reading.document).contains("<Point uniqueID=\"H2\"/>"));
}

TEST(LandXML, DesignGoesToTheProjectsOwnFileWholeOrNotAtAll)
{
    QTemporaryDir folder;
    LXDocQM project;
    project.EnsureUnits(unit::UsFoot);
    EXPECT_TRUE(project.SaveDesign()) << "no project is open";
    project.setDesignFile(folder.filePath("design.xml"));
    ASSERT_FALSE(project.SaveDesign());
    EXPECT_TRUE(QFile::exists(folder.filePath("design.xml")));
    LXDocQM again;
    ASSERT_FALSE(LandXML().Load(project.designFile(), again));
    EXPECT_EQ(again.units().first()->getLinearText(), "usft");
    ASSERT_EQ(again.application().size(), 1);
    EXPECT_EQ(again.application().first()->getVersion(), baseTextVersion);

    project.setDesignFile(folder.filePath("no/such/folder.xml"));
    const auto failure = project.SaveDesign();
    ASSERT_TRUE(failure);
    EXPECT_FALSE(failure->text.contains("cancel")) << failure->text.toStdString();
}
