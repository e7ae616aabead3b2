#pragma once

class CSetupManager;

/// Installs resection, measurement in sets, the two local set-ups, the traverse report, the raw data editor and its
/// comments.
void installControlTools(CSetupManager &manager);
