#include "exchange/dxf/dxfreader.h"

#include "exchange/textcodepage.h"
#include "foundation/text.h"
#include "kit/table/codepage.h"
#include "text_exchange.h"

namespace {

/// Group codes of the DXF format.
enum Code {
    ItemStart = 0,
    Text = 1,
    Name = 2,
    LayerName = 8,
    Variable = 9,
    FirstX = 10,
    SecondX = 11,
    FirstY = 20,
    SecondY = 21,
    FirstZ = 30,
    SecondZ = 31,
    Elevation = 38,
    Radius = 40,
    Bulge = 42,
    StartAngle = 50,
    EndAngle = 51,
    Colour = 62,
    PaperSpace = 67,
    Flags = 70,
    ExtrusionX = 210,
    ExtrusionY = 220,
    ExtrusionZ = 230,
};

/// Returns the length unit for a number of $INSUNITS, or unit::Display if it stands for a unit that surveyors do not
/// use.
int unitOfNumber(int stated)
{
    const std::pair<int, int> units[] = {{1, unit::Inch}, {2, unit::Foot}, {4, unit::Millimetre}, {5, unit::Centimetre},
        {6, unit::Metre}, {21, unit::UsFoot}};
    const auto found = std::ranges::find(units, stated, &std::pair<int, int>::first);
    return found == std::end(units) ? int(unit::Display) : found->second;
}

constexpr std::string_view firstVersionInUtf8 = "AC1021"; // of 2007

enum LayerFlag { Frozen = 1 };
enum PolylineFlag { Closed = 1, InSpace = 8, PolygonMesh = 16, PolyfaceMesh = 64 };
enum VertexFlag { SplineFrame = 16 }; // a control point of a smoothed polyline, which does not lie on the line

/// Returns the elevation, or undefined for the numbers that programs write if there is none. Most write 0, as our own
/// exports do, because a drawing cannot leave out an elevation.
double elevationOf(double written) { return written == 0 || written == -999999.0 ? undefined : fromStored(written); }

using Insertion = void (DxfShapes::*)();

/// Returns the number of the text for the kind of an entity that is not drawn; 0 if surveyors would not miss it.
int kindOf(std::string_view entity)
{
    const std::pair<std::string_view, int> kinds[] = {{"INSERT", text::DxfBlocks}, {"ATTRIB", 0}, {"ATTDEF", 0},
        {"SEQEND", 0}, {"VIEWPORT", 0}, {"DIMENSION", text::DxfDimensions}, {"LEADER", text::DxfDimensions},
        {"LWPOLYLINE", text::DxfPolylines}, {"SPLINE", text::DxfCurves}, {"ELLIPSE", text::DxfCurves},
        {"MTEXT", text::DxfLongTexts}, {"3DFACE", text::DxfFaces}, {"3DSOLID", text::DxfFaces},
        {"MESH", text::DxfFaces}, {"HATCH", text::DxfFills}, {"SOLID", text::DxfFills}};
    const auto kind = std::ranges::find(kinds, entity, &std::pair<std::string_view, int>::first);
    return kind == std::end(kinds) ? int(text::DxfOthers) : kind->second;
}

Insertion insertionOf(std::string_view entity)
{
    const std::pair<std::string_view, Insertion> drawn[]
        = {{"LINE", &DxfShapes::InsertLine}, {"POINT", &DxfShapes::InsertPoint}, {"TEXT", &DxfShapes::InsertText},
            {"ARC", &DxfShapes::InsertArc}, {"CIRCLE", &DxfShapes::InsertCircle}};
    for (const auto &[name, insertion] : drawn)
        if (name == entity)
            return insertion;
    return nullptr;
}

} // namespace

ExchangeOutcome DxfReader::read(const QString &fileName)
{
    if (!readSections())
        return m_groups.problem() == DxfGroups::Cancelled ? ExchangeOutcome::cancelled()
                                                          : ExchangeOutcome::failed(failureText(fileName));
    ExchangeOutcome outcome;
    outcome.remark(skippedEntitiesText());
    return outcome;
}

void DxfReader::convert(double factor)
{
    for (scene::Point &point : m_drawing.points)
        point = point * factor;
}

QString DxfReader::failureText(const QString &fileName) const
{
    const auto damaged = [&](int cause) {
        return CLoadStr(text::DxfNotRead).arg(fileName, QString::number(m_groups.line()), CLoadStr(cause));
    };
    switch (m_groups.problem()) {
    case DxfGroups::Binary:
        return CLoadStr(text::DxfIsBinary).arg(fileName);
    case DxfGroups::TooManyLayers:
        return CLoadStr(text::DxfTooManyLayers).arg(fileName, QString::number(maxLayers));
    case DxfGroups::CutShort:
        return damaged(text::DxfCutShort);
    case DxfGroups::NoCode:
        return damaged(text::DxfNoCode);
    case DxfGroups::NoNumber:
        return damaged(text::DxfNoNumber);
    default:
        return damaged(text::DxfMisplaced);
    }
}

QString DxfReader::skippedEntitiesText() const
{
    QStringList kinds;
    for (const auto &[kind, count] : m_drawing.skippedEntities.asKeyValueRange())
        if (kind != text::DxfOnSheets || m_drawing.shapes.empty())
            kinds << CLoadStr(kind).arg(count);
    return kinds.isEmpty() ? QString() : CLoadStr(text::DxfPassedOver).arg(kinds.join(u", "));
}

/// Decodes a text of the file. Files from 2007 on are UTF-8, whatever code page they state; so are many that state no
/// version. Older ones write letters outside their code page as \U+017D, and a caret as a caret and a blank.
QString DxfReader::decoded(std::string_view bytes) const
{
    const QByteArrayView view(bytes.data(), qsizetype(bytes.size()));
    QString text = textInCodePage(view, !m_isOld && isUtf8(view) ? QByteArray() : m_codePage);
    text.replace(QLatin1String("^ "), QLatin1String("^"));
    const QLatin1String escape("\\U+");
    constexpr int digits = 4;
    for (qsizetype at = text.indexOf(escape); at >= 0; at = text.indexOf(escape, at + 1)) {
        bool isNumber = false;
        const char16_t letter = QStringView(text).mid(at + escape.size(), digits).toUShort(&isNumber, 16);
        if (isNumber)
            text.replace(at, escape.size() + digits, QChar(letter));
    }
    return text;
}

quint32 DxfReader::layerNamed(std::string_view name)
{
    if (name.empty())
        name = "NO_NAME";
    if (const auto known = m_layerByName.find(name); known != m_layerByName.end())
        return known->second;
    const QString decodedName = decoded(name), withoutCase = decodedName.toCaseFolded();
    if (!m_layerWithoutCase.contains(withoutCase)) {
        m_layerWithoutCase.insert(withoutCase, quint32(m_drawing.layers.size()));
        m_drawing.layers.push_back({decodedName});
    }
    return m_layerByName[std::string(name)] = m_layerWithoutCase.value(withoutCase);
}

// Sections

bool DxfReader::readSections()
{
    while (m_groups.ReadGroup() && m_groups.is("SECTION"))
        if (!ReadSection())
            return false;
    return m_groups.problem() == DxfGroups::None && (m_groups.is("EOF") || m_groups.fail(DxfGroups::Misplaced));
}

bool DxfReader::ReadSection()
{
    if (!m_groups.ReadGroup() || m_groups.code() != Name)
        return m_groups.fail(DxfGroups::Misplaced);
    const std::string_view name = m_groups.GetString();
    if (name == "HEADER")
        return readHeader();
    if (name == "TABLES")
        return ReadTables();
    return name == "ENTITIES" ? ReadEntities() : SkipSection();
}

bool DxfReader::readHeader()
{
    for (std::string variable; m_groups.ReadGroup();) {
        if (m_groups.code() == ItemStart)
            return m_groups.is("ENDSEC") || m_groups.fail(DxfGroups::Misplaced);
        if (m_groups.code() == Variable)
            variable = m_groups.GetString();
        else if (variable == "$ACADVER")
            m_isOld = m_groups.GetString() < firstVersionInUtf8;
        else if (variable == "$DWGCODEPAGE")
            m_codePage = QByteArray::fromStdString(std::string(m_groups.GetString()));
        else if (variable == "$INSUNITS" && m_groups.code() == Flags)
            m_drawing.lengthUnit = unitOfNumber(QByteArray::fromStdString(std::string(m_groups.GetString())).toInt());
    }
    return false;
}

bool DxfReader::SkipSection()
{
    while (m_groups.ReadGroup() && !m_groups.is("SECTION"))
        if (m_groups.is("ENDSEC"))
            return true;
    return m_groups.fail(DxfGroups::Misplaced);
}

bool DxfReader::ReadTables()
{
    while (m_groups.ReadGroup() && m_groups.is("TABLE"))
        if (!ReadTable())
            return false;
    return m_groups.is("ENDSEC") || m_groups.fail(DxfGroups::Misplaced);
}

bool DxfReader::ReadTable()
{
    if (!m_groups.ReadGroup() || m_groups.code() != Name)
        return m_groups.fail(DxfGroups::Misplaced);
    const bool isOfLayers = m_groups.GetString() == "LAYER";
    int colour = DxfDrawing::foreground, flags = 0; // a layer without them has those of the previous layer
    for (bool isRead = m_groups.ReadGroup(); isRead && !m_groups.is("ENDSEC");) {
        if (m_groups.is("ENDTAB"))
            return true;
        isRead = isOfLayers && m_groups.is("LAYER") ? readLayer(colour, flags) : m_groups.ReadGroup();
    }
    return m_groups.fail(DxfGroups::Misplaced);
}

bool DxfReader::readLayer(int &colour, int &flags)
{
    std::string name;
    while (m_groups.ReadGroup() && m_groups.code() != ItemStart) {
        if (m_groups.code() == Name)
            name = m_groups.GetString();
        else if (m_groups.code() == Colour)
            colour = m_groups.integer();
        else if (m_groups.code() == Flags)
            flags = m_groups.integer();
    }
    DxfDrawing::Layer &layer = m_drawing.layers[layerNamed(name)];
    layer.colour = std::abs(colour);
    layer.isShown = colour >= 0 && !(flags & Frozen);
    return m_drawing.layers.size() <= maxLayers ? m_groups.problem() == DxfGroups::None
                                                : m_groups.fail(DxfGroups::TooManyLayers);
}

// Entities. After each of these functions, the present group is the one that starts the next entity.

bool DxfReader::ReadEntities()
{
    if (!m_groups.ReadGroup() || m_groups.code() != ItemStart)
        return m_groups.fail(DxfGroups::Misplaced);
    while (!m_groups.is("ENDSEC")) {
        if (const Insertion insertion = insertionOf(m_groups.GetString())) {
            DxfEntity entity;
            if (!readEntity(entity))
                return false;
            draw(entity, insertion);
        } else if (!(m_groups.is("POLYLINE") ? readPolyline() : skipEntity())) {
            return false;
        }
    }
    return true;
}

void DxfReader::draw(const DxfEntity &entity, const std::function<void(DxfShapes &)> &insert)
{
    DxfShapes shapes(m_drawing, entity);
    if (entity.isOnPaper)
        ++m_drawing.skippedEntities[text::DxfOnSheets];
    else
        insert(shapes);
}

bool DxfReader::skipEntity()
{
    if (m_groups.is("SECTION") || m_groups.is("EOF") || m_groups.is("VERTEX"))
        return m_groups.fail(DxfGroups::Misplaced);
    int kind = kindOf(m_groups.GetString());
    while (m_groups.ReadGroup() && m_groups.code() != ItemStart)
        if (m_groups.code() == PaperSpace && m_groups.integer() == 1 && kind)
            kind = text::DxfOnSheets;
    if (kind)
        ++m_drawing.skippedEntities[kind];
    return m_groups.problem() == DxfGroups::None;
}

bool DxfReader::readEntity(DxfEntity &entity)
{
    while (m_groups.ReadGroup() && m_groups.code() != ItemStart)
        readValue(entity);
    entity.layer = m_lastLayer ? *m_lastLayer : layerNamed("0");
    return m_groups.problem() == DxfGroups::None;
}

void DxfReader::readValue(DxfEntity &entity)
{
    const auto number = [this](double &value) { value = m_groups.number(); };
    switch (m_groups.code()) {
    case LayerName:
        m_lastLayer = layerNamed(m_groups.GetString());
        return;
    case Text:
        entity.text = decoded(m_groups.GetString());
        return;
    case FirstX:
        return number(entity.first.x);
    case FirstY:
        return number(entity.first.y);
    case FirstZ:
    case Elevation:
        entity.first.z = elevationOf(m_groups.number());
        return;
    case SecondX:
        return number(entity.second.x);
    case SecondY:
        return number(entity.second.y);
    case SecondZ:
        entity.second.z = elevationOf(m_groups.number());
        return;
    case Radius:
        return number(entity.radius);
    case Bulge:
        return number(entity.bulge);
    case StartAngle:
        return number(entity.startAngle);
    case EndAngle:
        return number(entity.endAngle);
    case ExtrusionX:
        return number(entity.extrusion.x);
    case ExtrusionY:
        return number(entity.extrusion.y);
    case ExtrusionZ:
        return number(entity.extrusion.z);
    case Colour:
        entity.colour = m_groups.integer();
        return;
    case PaperSpace:
        entity.isOnPaper = m_groups.integer() == 1;
        return;
    case Flags:
        entity.flags = m_groups.integer();
        return;
    }
}

bool DxfReader::readPolyline()
{
    DxfEntity polyline, end;
    if (!readEntity(polyline))
        return false;
    // A flat polyline has one elevation, which its vertices need not repeat.
    const bool isFlat = !(polyline.flags & InSpace);
    const bool hasElevation = isFlat && isDefined(polyline.first.z);
    std::vector<DxfEntity::Vertex> vertices;
    while (m_groups.is("VERTEX")) {
        DxfEntity vertex;
        if (!readEntity(vertex))
            return false;
        if (hasElevation)
            vertex.first.z = polyline.first.z;
        if (!(vertex.flags & SplineFrame))
            vertices.push_back({vertex.first, vertex.bulge});
    }
    if (!m_groups.is("SEQEND") || !readEntity(end))
        return m_groups.fail(DxfGroups::Misplaced);
    if (polyline.flags & (PolygonMesh | PolyfaceMesh)) {
        ++m_drawing.skippedEntities[text::DxfFaces];
        return true;
    }
    // Closing a line of two vertices adds something only if it has an arc.
    const bool hasWayBack
        = vertices.size() > 2 || (vertices.size() == 2 && (vertices[0].bulge != 0 || vertices[1].bulge != 0));
    if (polyline.flags & Closed && hasWayBack)
        vertices.push_back(vertices.front());
    draw(polyline, [&](DxfShapes &shapes) { return shapes.InsertPolyline(vertices, isFlat); });
    return true;
}
