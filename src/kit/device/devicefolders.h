#pragma once

#include <QString>
#include <QStringList>

/// Where the program keeps its files.
struct DeviceFolders {
    QString data; // settings, GNSS and instrument profiles, languages
    QString projects; // one folder a project
};

/// The data folder is the first command-line argument, else the user's own; both folders are made when missing.
/// An empty data folder: it could not be made.
DeviceFolders deviceFolders(const QStringList &arguments);
