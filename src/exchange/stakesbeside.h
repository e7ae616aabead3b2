#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

#include <vector>

class CSurveyUtility;
class CSvPnts;

/// Some files have no names by which their next version could be known, so it brings new points beside the old ones.
/// Answers the stakes of earlier ones that it does not have at their places any more, but near them and with their
/// codes.
QStringList stakesBeside(CSvPnts &points, const CSurveyUtility &units, const std::vector<Pnt> &coming);
