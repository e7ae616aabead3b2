#pragma once

class CXGDialog;

/// Before a page is left by Cancel: whether the surveyor lets go of what was measured for it, which nobody can type
/// again.
bool mayDropMeasured(const CXGDialog &page);
