#pragma once

#include <QString>

#include <vector>

class Corrected;
struct Consequences;
struct RecordChange;
struct Workbench;

/// Whether the surveyor corrects these, too: another record tells the same value for them, and nobody noted whether it
/// was typed anew.
bool wereWrongToo(Workbench &bench, const QString &title, const Consequences &found, const RecordChange &change);
/// Then, whether the prisms on the backsights there had the value rightly: points and backsights may have poles of
/// their own. `more` are records of other backsights in doubt.
bool wereBacksightsRight(const QString &title, const Corrected &corrected, const std::vector<qsizetype> &more = {});
