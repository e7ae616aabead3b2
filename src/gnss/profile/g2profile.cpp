#include "gnss/profile/g2profile.h"

#include <algorithm>

void structAntennaSetupG2::FollowAntenna(quint32 model)
{
    const OwnAntennaDimensions before{
        DimensionsModel, DimensionsAntenna, AntUser0APCL1, AntUser0OffsetHorz, AntUser0OffsetVert, AntUser0OffsetDesc};
    DimensionsModel = model;
    DimensionsAntenna = AntModel;
    const auto isCurrent
        = [&](const OwnAntennaDimensions &own) { return own.model == model && own.antenna == AntModel; };
    if (before.antenna == 0 || isCurrent(before))
        return;
    const auto kept = std::find_if(OtherDimensions.cbegin(), OtherDimensions.cend(), isCurrent);
    const OwnAntennaDimensions now = kept == OtherDimensions.cend() ? OwnAntennaDimensions() : *kept;
    OtherDimensions.removeIf(isCurrent);
    if (before != OwnAntennaDimensions{.model = before.model, .antenna = before.antenna})
        OtherDimensions.append(before);
    AntUser0APCL1 = now.phaseCentre;
    AntUser0OffsetHorz = now.horizontal;
    AntUser0OffsetVert = now.vertical;
    AntUser0OffsetDesc = now.description;
}
