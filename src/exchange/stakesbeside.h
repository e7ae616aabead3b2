#pragma once

#include "job/notes/designnote.h"

#include <QStringList>

#include <vector>

class CSurveyUtility;
class CSvPnts;

/// Of earlier points that a file does not have at their places any more, but near them and with their codes.
struct StakesBeside {
    QStringList stakes;
    std::vector<DesignNote> designs; ///< to be remembered of their points
};
/// Some files have no names by which their next version could be known, so it brings new points beside the old ones.
StakesBeside stakesBeside(CSvPnts &points, const CSurveyUtility &units, const std::vector<Pnt> &coming);
