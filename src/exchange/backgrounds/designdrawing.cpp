#include "exchange/backgrounds/designdrawing.h"

#include "document/lxdocqm.h"
#include "document/points/cgpointsqm.h"
#include "document/roads/coordgeomqm.h"
#include "drawing/ndcmodel.h"

namespace {

/// Gives the object a segment below `parent`, unless it has one, so that a pick leads back to it.
scene::Key segmentFor(Object &object, scene::Scene &drawing, scene::Key parent)
{
    if (!drawing.exists(object.segmentKey())) {
        object.setSegmentKey(drawing.segment(parent));
        drawing.setOwner(object.segmentKey(), scene::Owner(reinterpret_cast<std::uintptr_t>(&object)));
        object.raiseBits(Object::allShown | Object::drawn);
    }
    return object.segmentKey();
}

void drawPoints(CgPoints &set, NDCModel &model, scene::Key parent, const PointRules &rules)
{
    if (const auto shown = dynamic_cast<CgPointsQM *>(&set)) {
        shown->setRules(&rules);
        if (!set.segmentKey())
            shown->CreatePointsSegment(set.getName());
        shown->ApplyFeatureStyles();
    } else {
        const scene::Key segment = segmentFor(set, model.scene(), parent);
        model.scene().clear(segment, scene::Scene::Items);
        for (const CgPoint *point : set.points()) {
            const PntXYZ place{point->getEasting(), point->getNorthing(), point->getElevation()};
            model.InsertMarker(segment, place);
            model.InsertText(segment, place, point->getName());
        }
    }
    for (CgPoints *inner : set.childList<CgPoints>())
        drawPoints(*inner, model, set.segmentKey(), rules);
}

void drawParcels(Element &set, NDCModel &model, scene::Key parent)
{
    const scene::Key segment = segmentFor(set, model.scene(), parent);
    for (ParcelQM *parcel : set.childList<ParcelQM>()) {
        segmentFor(*parcel, model.scene(), segment);
        parcel->drawName();
        for (CoordGeomQM *boundary : parcel->childList<CoordGeomQM>())
            boundary->ComputeElements(model);
        if (Parcels *lots = parcel->getExtraElement())
            drawParcels(*lots, model, parcel->segmentKey());
    }
}

std::vector<PntXYZ> placesOf(const NumberList &list)
{
    const std::size_t each = dynamic_cast<const PntList3D *>(&list) ? 3 : 2;
    const std::vector<double> &values = list.values();
    std::vector<PntXYZ> places;
    for (std::size_t i = 0; i + each <= values.size(); i += each)
        places.push_back({values[i + 1], values[i], each == 3 ? values[i + 2] : undefined});
    return places;
}

/// Draws all lines below `parent`, at any depth. It is the source data of a surface, or the plan features.
void drawLineWork(const Element &parent, NDCModel &model, scene::Key lineWork)
{
    for (Element *child : parent.childList<Element>()) {
        if (const auto element = dynamic_cast<CoordGeomType *>(child)) {
            segmentFor(*element, model.scene(), lineWork);
            DrawGeometry(model, *element);
        } else if (dynamic_cast<Breakline *>(child) || dynamic_cast<Boundary *>(child)) {
            const scene::Key segment = segmentFor(*child, model.scene(), lineWork);
            model.scene().clear(segment, scene::Scene::Items);
            if (const NumberList *vertices = child->child<NumberList>())
                model.InsertPolyline(segment, placesOf(*vertices));
        } else {
            drawLineWork(*child, model, lineWork);
        }
    }
}

/// Draws the tangents of an alignment as dashed lines, for an alignment that its file defines only by points of
/// intersection.
void drawTangents(AlignmentQM &alignment, NDCModel &model)
{
    std::vector<PntXYZ> corners;
    for (const GroupElement *list : alignment.childList<GroupElement>())
        for (const GroupElement *entry : list->childList<GroupElement>())
            if (const POI *corner = entry->child<POI>())
                corners.push_back({corner->getEasting(), corner->getNorthing()});
    const scene::Key segment = model.scene().segment(alignment.segmentKey(), QStringLiteral("tangents"));
    model.scene().clear(segment);
    model.scene().attributes(segment).linePattern = scene::LinePattern::Dashed;
    model.InsertPolyline(segment, corners);
}

} // namespace

void drawDesign(LXDocQM &design, NDCModel &model, scene::Key lineWork, const PointRules &rules)
{
    for (CgPoints *set : design.cgPoints())
        drawPoints(*set, model, design.cgPoints().segmentKey(), rules);
    design.alignments().Rebuild(model);
    for (AlignmentQM *alignment : allRoads(design))
        if (!alignment->ElementAt(0))
            drawTangents(*alignment, model);
    for (ParcelsQM *set : design.parcels())
        drawParcels(*set, model, design.parcels().segmentKey());
    drawLineWork(design.planFeatures(), model, lineWork);
    for (const Surfaces *set : design.surfaces())
        for (const Surface *surface : set->surfaces())
            if (const SourceData *source = surface->sourceData())
                drawLineWork(*source, model, lineWork);
}
