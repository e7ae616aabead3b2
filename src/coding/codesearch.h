#pragma once

#include <QStringList>

#include <vector>

class AutomapObjectQM;
class CEdFcfDoc;
class CSvPnts;

/// Returns the codes of the project's list in ascending order. With `usedBy`, returns only those that one of these
/// points has.
std::vector<AutomapObjectQM *> sortedCodes(CEdFcfDoc &codes, const CSvPnts *usedBy = nullptr);

/// Returns the codes that points have but the list lacks, such as those of an imported file.
QStringList unlistedCodes(const CEdFcfDoc &codes, const CSvPnts &usedBy);

/// Returns the codes with these letters in their name or description, in any letter case.
std::vector<AutomapObjectQM *> codesWith(const std::vector<AutomapObjectQM *> &codes, const QString &letters);

/// Returns the code that these letters are, or else the first one that begins with them; nullptr if there is none.
const AutomapObjectQM *completedCode(const std::vector<AutomapObjectQM *> &codes, const QString &letters);
