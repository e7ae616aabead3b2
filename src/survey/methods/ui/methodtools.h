#pragma once

class CSetupManager;

/// The measuring modes for points that no prism reaches, with their keys.
void installMethodTools(CSetupManager &manager);
