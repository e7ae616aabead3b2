#include "document/qmcollections.h"

#include "datamodel/xml/fstream.h"
#include "document/roads/coordgeomqm.h"
#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "text_document.h"

#include <QFileInfo>

unsigned AlignmentsCollectionQM::CountAlignments() const
{
    unsigned count = 0;
    for (const Alignments *set : *this)
        count += unsigned(set->Alignment().size());
    return count;
}

void AlignmentsCollectionQM::Rebuild(NDCModel &model)
{
    for (Alignments *set : *this) {
        if (!set->segmentKey())
            set->CreateNDCSegment(set->getName());
        for (AlignmentQM *alignment : set->childList<AlignmentQM>()) {
            alignment->Rebuild(model);
            if (ProfAlignQM *profile = alignment->currentProfile())
                profile->InsertGeometry(model);
        }
    }
}

void CgPointsCollectionQM::UnloadPointSets()
{
    for (CgPoints *set : *this)
        if (set != m_activeSet && set->hasBits(complete))
            set->CacheUnload();
}

int SurfacesCollectionQM::OnGridClick(ObjectGrid &grid, int row, int column)
{
    const auto set = dynamic_cast<Surfaces *>(row > 0 && column == 0 ? grid.objectOfRow(row) : nullptr);
    if (!set)
        return 0;
    if (set->hasBits(complete | visible) && set->segmentKey())
        grid.zoomTo(*set);
    return 1;
}

void FiguresCollectionQM::toXml(FStream &out) const
{
    if (writeArcPoints)
        writeArcPoints(out);
    out.write("<Surfaces><Surface");
    out.writeAttribute("name", pointSetName.toUtf8());
    out.writeAttribute("desc", CLoadStr(text::FiguresDescription).toUtf8());
    out.write("><SourceData>");
    if (writeFigures)
        writeFigures(out);
    out.write("</SourceData></Surface></Surfaces>");
}

void SourceDataQM::CacheUnload()
{
    if (scene::Scene *drawing = segmentKey() ? scene() : nullptr)
        drawing->remove(segmentKey());
    setSegmentKey(0);
    for (Chain *chain : Chains())
        chain->setSegmentKey(0);
    clearBits(drawn);
    SourceData::CacheUnload();
}
