#pragma once

class CSetupManager;

/// Resection, multiple sets, the two local set-ups, the traverse, the raw data file's editor and its comments.
void installControlTools(CSetupManager &manager);
