#pragma once

#include <QString>

#include <vector>

class CSurveyUtility;
struct Consequences;
struct RecordChange;
struct Workbench;

/// Whether the surveyor corrects these, too: another record tells the same value for them, and nobody noted whether it
/// was typed anew.
bool wereWrongToo(Workbench &bench, const QString &title, const Consequences &found, const RecordChange &change);
/// Then, whether the marks there were sighted with it wrongly, too: they may have had a pole of their own. Where the
/// points were right, backsights alone are not worth a question. `more` are records of other backsights in doubt.
bool wereMarksWrongToo(
    const QString &title, const RecordChange &change, bool werePointsWrong, const std::vector<qsizetype> &more = {});

/// Follows the question whether a station gets its elevation by a benchmark; empty where it had none from others.
QString remarkOnStationsBehind(const CSurveyUtility &units, const RecordChange &change);
