#pragma once

#include "exchange/outcome.h"

using ExchangeWork = std::function<ExchangeOutcome(const PercentCallback &)>;

/// Runs an import or export and tells the surveyor how it ended. The progress window appears after a moment, or at once
/// if there are many points.
ExchangeOutcome runExchange(const QString &title, const QString &path, int points, const ExchangeWork &work);
/// Tells the surveyor how an import or export ended. A single remark after success is shown as a notice that closes by
/// itself.
void showOutcome(const QString &title, const ExchangeOutcome &outcome);

struct FileQuestion {
    QString title;
    QString helpPage;
    QString patterns; // separated by commas
    QString folder;
    QString name = {}; // proposed name of a file to write; empty to choose a file to read
};

/// Returns the path that the surveyor has chosen; empty if he has cancelled.
QString askForFile(const FileQuestion &question);
