#include "document/sourcedataqm.h"

#include "document/roads/coordgeomqm.h"
#include "drawing/ndcmodel.h"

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
