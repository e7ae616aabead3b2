// The segments of the document's collections on the map, and how each of them looks.
#include "document/lxdocqm.h"
#include "kit/scene/scene.h"

namespace {

struct Look {
    Element *collection;
    const char *name;
    std::function<void(scene::Attributes &)> apply;
};

} // namespace

void LXDocQM::BuildSegmentTree(scene::Key model, scene::Key font)
{
    if (!m_scene)
        return;
    m_scene->remove(segmentKey());
    setSegmentKey(m_scene->segment(model, QStringLiteral("lxdoc")));
    m_scene->setOwner(segmentKey(), scene::Owner(reinterpret_cast<std::uintptr_t>(static_cast<Object *>(this))));
    m_scene->setStyle(segmentKey(), font);
    m_scene->attributes(segmentKey()).markerSize = 0.5;
    m_scene->attributes(segmentKey()).lineWeight = 2; // a line of one pixel is hard to see in the sun
    m_scene->attributes(segmentKey()).colour(scene::Texts, scene::Colour::Foreground);
    for (Element *collection : {static_cast<Element *>(m_surfaces.get()), static_cast<Element *>(m_cgPoints.get()),
             static_cast<Element *>(m_alignments.get()), static_cast<Element *>(m_parcels.get()),
             static_cast<Element *>(m_gradeModels.get()), static_cast<Element *>(&roadways()),
             static_cast<Element *>(m_figures.get()), static_cast<Element *>(m_coordGeoms.get())})
        collection->setSegmentKey(0); // removed together with that of the document
    BuildCollectionSegments();
    raiseBits(complete | drawn);
}

// Creates segments for the collections that have none.
void LXDocQM::BuildCollectionSegments()
{
    if (!m_scene || !m_scene->exists(segmentKey()))
        return;
    constexpr scene::Kinds outline = scene::Edges | scene::Lines | scene::Faces;
    using Attributes = scene::Attributes;
    const Look looks[] = {
        {m_cgPoints.get(), "CgPoints Collection", [](Attributes &a) { a.markerSymbol = scene::markerSymbol(u"+"); }},
        {m_surfaces.get(), "Surface Collection",
            [](Attributes &a) {
                a.lineWeight = 1; // thicker edges would cover everything else
                a.colour(scene::Lines, 1);
                a.colour(scene::Edges, 8);
                a.colour(scene::Faces, 62);
            }},
        {m_alignments.get(), "Alignment Collection",
            [](Attributes &a) {
                a.markerSymbol = scene::markerSymbol(u"x");
                a.alignment = scene::alignment(u"<v");
                a.colour(outline | scene::Markers, scene::Colour::Foreground);
            }},
        {m_parcels.get(), "Parcel Collections", [](Attributes &a) { a.colour(outline, 68); }},
        {m_gradeModels.get(), "GradeModel Collection",
            [](Attributes &a) {
                a.colour(scene::Lines | scene::Edges, 92);
                a.colour(scene::Markers, 3);
            }},
        {&roadways(), "Roadway Collection",
            [](Attributes &a) {
                a.colour(scene::Lines | scene::Edges, 92);
                a.colour(scene::Markers, 3);
            }},
        {m_figures.get(), "Figure Collections", {}},
        {m_coordGeoms.get(), "FigureGeometry", {}},
    };
    for (const Look &look : looks) {
        if (m_scene->exists(look.collection->segmentKey()))
            continue;
        look.collection->CreateNDCSegment(QString::fromLatin1(look.name));
        if (look.apply)
            look.apply(m_scene->attributes(look.collection->segmentKey()));
        look.collection->setVisible();
    }
}
