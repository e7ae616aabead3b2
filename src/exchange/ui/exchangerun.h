#pragma once

#include "exchange/outcome.h"

/// Runs an import or an export, with a progress window once it takes long, and tells the surveyor how it ended. An
/// export of many points shows the window at once.
ExchangeOutcome runExchange(const QString &title, const QString &path, int points,
    const std::function<ExchangeOutcome(const ExchangeProgress &)> &work, const QString &helpPage = {});

/// Leaves it to the caller to tell how it ended.
ExchangeOutcome runExchangeSilently(const QString &title, const QString &path, int points,
    const std::function<ExchangeOutcome(const ExchangeProgress &)> &work);
void tellOutcome(const QString &title, const ExchangeOutcome &outcome, const QString &helpPage = {});

struct FileQuestion {
    QString title;
    QString helpPage;
    QString patterns; // parted by commas
    QString folder;
    QString name = {}; // proposed for a file to write; empty asks for one to read
};

/// The path that the surveyor chose; empty when he chose none.
QString askForFile(const FileQuestion &question);
