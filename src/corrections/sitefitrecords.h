#pragma once

#include "corrections/jobsofar.h"

#include <utility>

/// The local transformation in force is that of its pairs, with the places that their points have here.
bool hasFitOfPairs(const JobSoFar &job);

/// It moves nothing, and its pairs were typed: an old list that lies on the site by now. What is measured there with a
/// receiver does not rest on their points.
bool hasFitOfSite(const JobSoFar &job);

/// Where both have the position of a pair that this record tells: one that was measured, or that stands above. Nothing
/// for one that was typed.
std::pair<std::optional<PntXYZ>, std::optional<PntXYZ>> pairAgain(
    const JobSoFar &job, const JobSoFar &right, const QString &record);

/// The record of a local transformation as the right job tells it. One that is not that of its pairs, nor the one in
/// force, was typed and stays. So does one that moves nothing.
QString siteFitAgain(const JobSoFar &job, const JobSoFar &right, const QString &record);
