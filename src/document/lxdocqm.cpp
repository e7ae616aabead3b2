#include "document/lxdocqm.h"

#include "datamodel/xml/fstream.h"
#include "datamodel/xml/keptxml.h"
#include "document/points/referredpoints.h"
#include "foundation/text.h"
#include "kit/scene/scene.h"
#include "text_document.h"
#include "text_foundation.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QHash>

#include <typeinfo>

LXDocQM::LXDocQM() { LXDocQM::lowInit(); }

LXDocQM::~LXDocQM()
{
    // Deleted here, because objects find their drawing through the document, which must still be complete.
    LXDocQM::DeleteInternals();
}

void LXDocQM::lowInit()
{
    LXDoc::lowInit();
    replaceByEmpty(m_alignments);
    replaceByEmpty(m_gradeModels);
    replaceByEmpty(m_surfaces);
    replaceByEmpty(m_planFeatures);
    replaceByEmpty(m_parcels);
    replaceByEmpty(m_cgPoints);
    replaceByEmpty(m_figures);
    replaceByEmpty(m_coordGeoms);
    replaceByEmpty(m_kept);
    m_hexPoints = std::make_unique<CHexPointCollection>();
}

void LXDocQM::DeleteInternals()
{
    m_alignments.reset();
    m_gradeModels.reset();
    m_surfaces.reset();
    m_planFeatures.reset();
    m_parcels.reset();
    m_cgPoints.reset();
    m_figures.reset();
    m_coordGeoms.reset();
    m_kept.reset();
    m_hexPoints.reset();
    LXDoc::DeleteInternals();
}

void LXDocQM::Reset()
{
    CgPoints *projectSet = m_cgPoints->activeSet();
    lowInit();
    m_cgPoints->SetActiveSet(projectSet);
    setEdition("1.0");
    BuildCollectionSegments();
}

void LXDocQM::CacheUnload()
{
    if (m_scene && segmentKey()) {
        m_scene->remove(segmentKey());
        setSegmentKey(0);
        clearBits(drawn);
    }
    lowInit();
    LXDoc::CacheUnload();
}

AlignmentQM *LXDocQM::FindAlignment(const QString &name) const
{
    for (const Alignments *set : *m_alignments)
        if (AlignmentQM *alignment = set->childList<AlignmentQM>().find(name))
            return alignment;
    return nullptr;
}

std::vector<AlignmentQM *> allRoads(const LXDocQM &design)
{
    std::vector<AlignmentQM *> roads;
    for (const Alignments *set : design.alignments())
        for (AlignmentQM *road : set->childList<AlignmentQM>())
            roads.push_back(road);
    return roads;
}

std::vector<std::pair<QString, QString>> numberRepeatedRoads(LXDocQM &file, const LXDocQM *design)
{
    const auto inDesign = [design](const QString &name) { return design ? design->FindAlignment(name) : nullptr; };
    std::vector<std::pair<QString, QString>> renamed;
    QHash<QString, QString> names; // by those in the file; of a repeated name, the first road's
    for (AlignmentQM *road : allRoads(file)) {
        const QString name = road->getName();
        const AlignmentQM *other = inDesign(name);
        const bool isElsewhere = other && other->parent()->rawName() != road->parent()->rawName();
        QString own = name;
        if (names.contains(name) || isElsewhere)
            for (int number = 2; own == name || file.FindAlignment(own) || inDesign(own); ++number)
                own = name + u'-' + QString::number(number);
        if (own != name) {
            road->setName(own);
            renamed.emplace_back(name, own);
        }
        if (!names.contains(name))
            names.insert(name, own);
    }
    for (const GradeModel *model : file.gradeModels())
        for (GradeSurface *each : model->gradeSurfaces()) {
            if (const QString name = each->getAlignmentRef(); names.value(name, name) != name)
                each->setAlignmentRef(names.value(name));
            if (const QString name = each->getStationAlignmentRef(); names.value(name, name) != name)
                each->setStationAlignmentRef(names.value(name));
        }
    return renamed;
}

namespace {

const CgPoint *findIn(const CgPoints &set, const QByteArray &name)
{
    if (const CgPoint *point = set.points().find(QByteArrayView(name)))
        return point;
    for (const CgPoints *inner : set.childList<CgPoints>())
        if (const CgPoint *point = findIn(*inner, name))
            return point;
    return nullptr;
}

} // namespace

const CgPoint *LXDocQM::FindPoint(const QString &name) const
{
    const QByteArray utf8 = name.toUtf8();
    const CgPoints *projectSet = m_cgPoints ? m_cgPoints->activeSet() : nullptr;
    if (const CgPoint *point = projectSet ? findIn(*projectSet, utf8) : nullptr)
        return point;
    return FindDesignPoint(name);
}

const CgPoint *LXDocQM::FindDesignPoint(const QString &name) const
{
    const QByteArray utf8 = name.toUtf8();
    if (m_cgPoints)
        for (const CgPoints *set : *m_cgPoints)
            if (const CgPoint *point = findIn(*set, utf8))
                return point;
    return nullptr;
}

std::unique_ptr<CgPoints> LXDocQM::newPointSet() { return std::make_unique<CgPoints>(); }

std::vector<Element *> LXDocQM::collections() const
{
    return {m_cgPoints.get(), m_alignments.get(), m_gradeModels.get(), m_parcels.get(), m_planFeatures.get(),
        &roadways(), m_surfaces.get(), m_kept.get()};
}

Object *LXDocQM::add(std::unique_ptr<Object> element)
{
    const auto goesInto = [&]() -> Element * {
        Object *object = element.get();
        if (dynamic_cast<Units *>(object))
            return &units();
        if (dynamic_cast<Project *>(object))
            return &project();
        if (dynamic_cast<Application *>(object))
            return &application();
        if (dynamic_cast<CgPoints *>(object))
            return m_cgPoints.get();
        if (dynamic_cast<Alignments *>(object))
            return m_alignments.get();
        if (dynamic_cast<GradeModel *>(object))
            return m_gradeModels.get();
        if (dynamic_cast<ParcelsQM *>(object))
            return m_parcels.get();
        if (dynamic_cast<PlanFeaturesQM *>(object))
            return m_planFeatures.get();
        if (dynamic_cast<Roadways *>(object))
            return &roadways();
        if (dynamic_cast<Surfaces *>(object))
            return m_surfaces.get();
        return m_kept.get();
    };
    Element *collection = goesInto();
    return collection->appendChild(std::move(element));
}

void LXDocQM::EnsureUnits(int lengthUnit)
{
    if (units().isEmpty())
        if (auto own = Units::forLengthUnit(lengthUnit))
            units().append(std::move(own));
}

bool LXDocQM::setLengthUnit(int lengthUnit)
{
    EnsureUnits(lengthUnit);
    const auto wanted = Units::forLengthUnit(lengthUnit);
    if (!wanted || !units().first()->changeTo(*wanted).changesLengths())
        return false;
    units().first()->Copy(*wanted);
    return true;
}

void LXDocQM::convertTo(const Units &target)
{
    Units *own = units().first();
    if (!own)
        return;
    const UnitChange change = own->changeTo(target);
    if (!change.isIdentity())
        for (Element *collection : collections())
            collection->convertUnits(change);
    if (own != &target)
        own->Copy(target);
    own->setAngularUnits(EnumAngularType::decimalDegrees);
}

// Taking over a file

namespace {

QByteArray fingerprint(const Object &object)
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    {
        FStream out([&](QByteArrayView bytes) { hash.addData(bytes.toByteArray()); });
        object.toXml(out);
    }
    return hash.result();
}

/// Returns a key that is the same for two children that stand for the same thing: their element and name or, without a
/// name, their whole content. Sets without a name match each other.
QByteArray identity(const Object &object, bool isSet)
{
    const QByteArrayView name = object.rawName();
    return object.elementName() + ('\0' + (name.isEmpty() && !isSet ? fingerprint(object) : name.toByteArray()));
}

bool isSet(const Object &object)
{
    return dynamic_cast<const Element *>(&object) && !dynamic_cast<const GradeModel *>(&object);
}

} // namespace

/// Converts a point set from a file to this document's own class, which may be able to draw it. Returns all other
/// objects as they are.
std::unique_ptr<Object> LXDocQM::asOwnClass(std::unique_ptr<Object> set)
{
    const auto points = dynamic_cast<CgPoints *>(set.get());
    if (!points)
        return set;
    std::unique_ptr<CgPoints> own = newPointSet();
    const CgPoints &ourKind = *own;
    if (typeid(ourKind) == typeid(*points))
        return set;
    own->Copy(*points);
    own->setCount(points->count());
    own->raiseBits(complete);
    return own;
}

/// Moves the children of `theirs` to `ours`, unless they are there already. With `areSets`, sets that are there are
/// merged in turn. `conflicts` receives the names of children with different content.
void LXDocQM::merge(Element &ours, Element &theirs, bool areSets, QStringList &conflicts)
{
    QHash<QByteArray, Object *> present;
    for (const auto &child : ours.children())
        present.insert(identity(*child, areSets && isSet(*child)), child.get());
    for (std::unique_ptr<Object> &child : theirs.takeChildren()) {
        const bool isMerged = areSets && isSet(*child);
        const QByteArray key = identity(*child, isMerged);
        Object *same = present.value(key);
        if (same && isMerged) {
            merge(static_cast<Element &>(*same), static_cast<Element &>(*child), false, conflicts);
            continue;
        }
        if (same && fingerprint(*same) != fingerprint(*child))
            conflicts.append(QString::fromUtf8(same->rawName()));
        if (!same)
            present.insert(key, ours.addChild(isMerged ? asOwnClass(std::move(child)) : std::move(child)));
    }
    const auto ourPoints = dynamic_cast<CgPoints *>(&ours);
    const auto theirPoints = dynamic_cast<CgPoints *>(&theirs);
    if (ourPoints && theirPoints)
        mergePoints(*ourPoints, *theirPoints, conflicts);
}

void LXDocQM::mergePoints(CgPoints &ours, CgPoints &theirs, QStringList &conflicts)
{
    std::vector<CgPoint *> points;
    for (CgPoint *point : theirs.points())
        points.push_back(point);
    for (CgPoint *point : points) {
        CgPoint *same = ours.points().find(point->rawName());
        std::unique_ptr<CgPoint> copy = ours.copyOf(*point); // in our class, so that the two can be compared
        if (same && fingerprint(*same) == fingerprint(*copy))
            continue;
        if (same) {
            conflicts.append(same->getName());
            continue;
        }
        ours.points().append(std::move(copy));
        theirs.points().take(point);
    }
}

/// Recomputes the lengths and directions of elements from their points. Files round these values or omit them, but
/// points are exact.
static void validateGeometry(const Element &parent)
{
    for (const auto &child : parent.children())
        if (const auto element = dynamic_cast<CoordGeomType *>(child.get()))
            element->Validate();
        else if (const auto inner = dynamic_cast<const Element *>(child.get()))
            validateGeometry(*inner);
}

void LXDocQM::adaptUnits(LXDocQM &file)
{
    if (const Units *fileUnits = file.units().first(); fileUnits && units().isEmpty()) {
        auto own = std::make_unique<Units>();
        own->Copy(*fileUnits);
        own->setAngularUnits(EnumAngularType::decimalDegrees);
        units().append(std::move(own));
    }
    if (const Units *own = units().first()) {
        file.convertTo(*own);
        for (const Element *collection : {static_cast<Element *>(file.m_alignments.get()),
                 static_cast<Element *>(file.m_parcels.get()), static_cast<Element *>(file.m_planFeatures.get())})
            validateGeometry(*collection);
    }
}

QStringList LXDocQM::take(std::unique_ptr<LXDocQM> file)
{
    dropReferredPoints(*file);
    adaptUnits(*file);
    if (file->edition().toDouble() > edition().toDouble())
        setEdition(file->edition());

    // Namespace prefixes that the file declares at its root. If one has another meaning in this document, it is
    // declared again in each top-level element of the file.
    for (auto entry = file->m_attributes.first(); entry; entry = entry.next()) {
        const QByteArrayView text = entry.bytes();
        if (entry.number() != AttributeStore::keptAttribute || !text.startsWith("xmlns:"))
            continue;
        const QByteArray prefix(text.data());
        const QByteArrayView meaning = text.sliced(prefix.size() + 1);
        const QByteArray ours = prefix == "xmlns:xsi" ? QByteArray(schemaInstanceNamespace) : keptAttribute(prefix);
        if (ours.isEmpty())
            keepAttribute(prefix, meaning);
        else if (meaning != ours)
            for (Element *collection : file->collections())
                for (const auto &element : collection->children())
                    element->keepAttribute(prefix, meaning);
    }

    QStringList conflicts;
    QStringList programs; // ignored, since the versions of programs may well differ
    merge(project(), file->project(), false, programs);
    merge(application(), file->application(), false, programs);
    const std::vector<Element *> ours = collections();
    const std::vector<Element *> theirs = file->collections();
    for (std::size_t i = 0; i < ours.size(); ++i)
        merge(*ours[i], *theirs[i], true, conflicts);
    // The points of HexagonLandXML elements become survey points now. Wrap these elements, so that their points are not
    // read again with the design.
    for (const KeptXml *element : m_kept->list().list())
        if (QByteArray(element->elementName()).endsWith("HexagonLandXML")) {
            const QByteArray xml = "<quillmark:Kept>" + element->xml() + "</quillmark:Kept>";
            m_kept->takeChild(element);
            m_kept->append(std::make_unique<KeptXml>(nullptr, xml));
        }
    m_hexPoints = std::move(file->m_hexPoints);
    return conflicts;
}

// Writing

LXDocQM::Parts LXDocQM::Parts::design()
{
    return {.alignments = true,
        .pointSets = true,
        .gradeModels = true,
        .parcels = true,
        .planFeatures = true,
        .surfaces = true,
        .roadways = true,
        .kept = true};
}

void LXDocQM::FillApplicationRecord()
{
    const QString program = CLoadStr(text::ProgramName);
    Application *record = application().find(program);
    if (!record)
        record = application().append(std::make_unique<Application>());
    record->setName(program);
    record->setManufacturer(CLoadStr(text::ApplicationManufacturer));
    record->resetValue_Desc();
    record->resetValue_TimeStamp();
    record->setVersion(QString::fromUtf8(baseTextVersion));
    record->resetValue_ManufacturerURL();
}

std::optional<Failure> LXDocQM::SaveAsLandXML(const QString &path, const Parts &parts)
{
    FillApplicationRecord();
    const QDateTime now = QDateTime::currentDateTime();
    setDate(now.toString("yyyy-MM-dd"));
    setTime(now.toString("HH:mm:ss"));
    setVersion(edition());
    if (parts.figures && m_figures->beforeWriting)
        m_figures->beforeWriting();
    FStream out(path);
    m_parts = parts;
    toXml(out);
    m_parts = Parts::design();
    return out.commit();
}

std::optional<Failure> LXDocQM::SaveDesign()
{
    if (m_designFile.isEmpty())
        return Failure{CLoadStr(text::NoDesignFile)};
    return SaveAsLandXML(m_designFile, Parts::design());
}

void LXDocQM::toXml(FStream &out) const
{
    const QByteArray schema = "http://www.landxml.org/schema/LandXML-" + m_edition.toUtf8();
    out.write("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<LandXML");
    out.writeAttribute("xmlns", schema);
    out.writeAttribute("xmlns:quillmark", ownNamespace);
    // Left out if a file that was read uses the prefix xsi for something else.
    if (keptAttribute("xmlns:xsi").isEmpty()) {
        out.writeAttribute("xmlns:xsi", schemaInstanceNamespace);
        out.writeAttribute("xsi:schemaLocation", schema + ' ' + schema + "/LandXML-" + m_edition.toUtf8() + ".xsd");
    }
    writeAttributes(out);
    out.write(">\n");
    const auto referred = m_parts.pointSets && !m_parts.projectPoints ? copyOfReferredPoints(*this) : nullptr;
    const std::pair<const Object *, bool> members[] = {
        {&units(), true},
        {&project(), true},
        {&application(), true},
        {m_cgPoints.get(), m_parts.pointSets},
        {referred.get(), true},
        {m_cgPoints->activeSet(), m_parts.projectPoints},
        {m_alignments.get(), m_parts.alignments},
        {m_gradeModels.get(), m_parts.gradeModels},
        {m_parcels.get(), m_parts.parcels},
        {m_planFeatures.get(), m_parts.planFeatures},
        {&roadways(), m_parts.roadways},
        {m_surfaces.get(), m_parts.surfaces},
        {m_figures.get(), m_parts.figures},
        {m_kept.get(), m_parts.kept},
    };
    for (const auto &[member, isWritten] : members)
        if (member && isWritten) {
            member->toXml(out);
            out.write("\n");
        }
    out.write("</LandXML>\n");
}
