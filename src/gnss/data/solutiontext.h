#pragma once

#include "gnss/data/receivermodel.h"

/// What a solution type is called; the receiver model names its own services. Wide places take the long text.
QString GetSolutionText(int solutionType, const ReceiverModelRecord &model, bool isLong = false);
/// The quality code of the raw data file.
int SolutionToQualityCode(int solutionType, const ReceiverModelRecord &model);
