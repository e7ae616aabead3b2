#pragma once

#include <QString>

struct Consequences;
struct RecordChange;
struct Workbench;

/// Whether the surveyor corrects these, too: another record tells the same value for them, and nobody noted whether it
/// was typed anew.
bool wereWrongToo(Workbench &bench, const QString &title, const Consequences &found, const RecordChange &change);
