#pragma once

#include <QString>

class Corrected;
struct Consequences;
struct Workbench;

/// Whether the surveyor corrects these, too: another record tells the same value for them, and nobody noted whether it
/// was typed anew.
bool wereWrongToo(Workbench &bench, const QString &title, const Consequences &found, const Corrected &corrected);
