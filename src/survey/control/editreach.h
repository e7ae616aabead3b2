#pragma once

#include "job/footing/consequences.h"
#include "survey/control/editrepeats.h"
#include "survey/control/storedresults.h"

// `lines` are those before the edit, `after` what withRepeats() makes of them.

/// All that the edit changes.
RecordChange changeOf(const QStringList &lines, const WithRepeats &after, const RawEdit &edit);

/// What the edit does to points that it does not reach: their coordinates stand in the file, or in that of a point that
/// they were measured from. `followed` gets what is computed again with it.
Consequences consequencesOf(const CTDSRaw &raw, const QStringList &lines, const WithRepeats &after, const RawEdit &edit,
    FollowedResults *followed = nullptr);

/// The control points whose pairs in the local transformation have the coordinates that the edit corrects. These stay,
/// so that the transformation would no longer put what was measured on the control.
QStringList pairsOutOfReach(const QStringList &lines, const WithRepeats &after, const RawEdit &edit);

/// The point that the edited record gave and that no record gives any more. It stays as it is, whatever is corrected.
/// Empty when there is none.
QString pointWithoutRecord(const QStringList &lines, const RawEdit &edit);

/// The station and the backsight that the edit gives to a record, as far as no record tells where they are.
QStringList newSetupPoints(const QStringList &lines, const RawEdit &edit);
