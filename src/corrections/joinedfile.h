#pragma once

#include "foundation/failure.h"

class CTDSRaw;
class PointSource;
class PositionConverter;
class QString;

/// The file in use is that of another crew, and the project has taken over its points while `former` was in use. From
/// now on both are read as one, so a correction reaches what either of them measured. The file is kept as it was, too.
///
/// Both may have a point of one name. As one, the files must give each the place and the code that it has in the
/// project by the surveyor's choice, and what was measured from there its own. Where they cannot, `staysApart` says so.
/// What was measured from a base of the project that was corrected since follows, and is to be computed again then.
[[nodiscard]] std::optional<Failure> joinRawFile(CTDSRaw &raw, const QString &former, const PointSource &project,
    PositionConverter *positions, bool &staysApart, bool &movesPoints);

/// That crew hands its file in each evening, and it has grown. Where the project has taken it over before, only what is
/// new goes behind that, so each point is measured once, with all that was corrected since. Answers the project's file
/// then; empty for one that has to be joined whole.
[[nodiscard]] std::optional<Failure> extendJoinedFile(
    CTDSRaw &raw, const QString &incoming, const PointSource &project, PositionConverter *positions, QString &extended);
