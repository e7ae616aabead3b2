#pragma once

class CXGDialog;

/// Before a page is left by Cancel: whether the surveyor lets go of what was typed into it, or measured for it. Asks
/// only when there is something.
bool mayDropTyped(const CXGDialog &page);
bool mayDropMeasured(const CXGDialog &page);
