#pragma once

class CSetupManager;

/// Adds the measuring modes for points that no prism can reach, and binds their keys.
void installMethodTools(CSetupManager &manager);
