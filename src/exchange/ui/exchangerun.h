#pragma once

#include "exchange/outcome.h"

using ExchangeWork = std::function<ExchangeOutcome(const ExchangeProgress &)>;

/// With a progress window once it takes long, or at once for many points. Tells the surveyor how it ended.
ExchangeOutcome runExchange(const QString &title, const QString &path, int points, const ExchangeWork &work);
/// Where nothing was left out, the notice of it passes by itself.
void showOutcome(const QString &title, const ExchangeOutcome &outcome);

struct FileQuestion {
    QString title;
    QString helpPage;
    QString patterns; // parted by commas
    QString folder;
    QString name = {}; // proposed for a file to write; empty asks for one to read
};

/// The path that the surveyor chose; empty when he chose none.
QString askForFile(const FileQuestion &question);
