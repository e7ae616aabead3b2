#pragma once

#include <QStringList>

#include <vector>

class AutomapObjectQM;
class CEdFcfDoc;
class CSvPnts;

/// The codes of the project's list in ascending order. With `usedBy`, only those that one of these points has.
std::vector<AutomapObjectQM *> sortedCodes(CEdFcfDoc &codes, const CSvPnts *usedBy = nullptr);

/// The codes that points have but the list lacks, such as those of an imported file.
QStringList unlistedCodes(const CEdFcfDoc &codes, const CSvPnts &usedBy);

/// Those with these letters in their code or description, in any letter case.
std::vector<AutomapObjectQM *> codesWith(const std::vector<AutomapObjectQM *> &codes, const QString &letters);

/// The code that these letters are, else the first one that begins with them; null when there is none.
const AutomapObjectQM *completedCode(const std::vector<AutomapObjectQM *> &codes, const QString &letters);
