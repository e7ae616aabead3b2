#pragma once

#include <QString>

struct Workbench;

/// A receiver is connected whose satellite correction service settles faster from a known position.
bool canSeedReceiver(Workbench &bench);
/// Lets the surveyor confirm one of the points that have a GNSS position, and tells the receiver that it stands there.
bool seedReceiver(Workbench &bench, const QString &name);
