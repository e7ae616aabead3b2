#include "document/parcelsqm.h"

#include "foundation/text.h"
#include "kit/scene/scene.h"
#include "text_document.h"

void ParcelQM::getHUDInfo(QString &info) const
{
    info = CLoadStr(text::ParcelInfo) + getName() + "  " + getDesc() + '\n';
}

ReadCheck ParcelQM::OnEndElement(QByteArrayView text)
{
    const ReadCheck check = Parcel::OnEndElement(text);
    drawName();
    return check;
}

void ParcelQM::drawName()
{
    scene::Scene *drawing = segmentKey() ? scene() : nullptr;
    if (!drawing)
        return;
    drawing->clear(segmentKey(), scene::Scene::Items);
    if (const Center *centre = getCenter();
        centre && isDefined(centre->getEasting()) && isDefined(centre->getNorthing())) {
        const double elevation = centre->getElevation();
        drawing->insertText(segmentKey(),
            {centre->getEasting(), centre->getNorthing(), isDefined(elevation) ? elevation : 0}, getName());
    }
    raiseBits(drawn);
}

int ParcelsQM::OnGridClick(ObjectGrid &grid, int row, int column)
{
    if (row <= 0 || column != 0)
        return 0;
    Object *object = grid.objectOfRow(row);
    if (object && object->hasBits(complete | visible) && object->segmentKey())
        grid.zoomTo(*object);
    return 1;
}
