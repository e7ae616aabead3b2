#pragma once

#include "gnss/data/receivermodel.h"

/// Returns the name of a solution type; the receiver model has its own names for correction services. `isLong` asks for
/// a longer text, where there is one.
QString GetSolutionText(int solutionType, const ReceiverModelRecord &model, bool isLong = false);
/// Returns the quality code that the raw data file stores for a solution type.
int SolutionToQualityCode(int solutionType, const ReceiverModelRecord &model);
