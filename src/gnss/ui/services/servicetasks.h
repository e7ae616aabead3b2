#pragma once

#include "gnss/ui/gnssdesk.h"

/// Before the task menu is built: some of its entries depend on what the receiver is doing.
void prepareServiceTasks(G2 &gnss);
/// The entries of the task menu for logging, satellite services and the terminal. False for any other command.
bool runServiceTask(GnssDesk &desk, int command);
