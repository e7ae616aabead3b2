#pragma once

class QString;
struct Workbench;

/// The project's scale factor may have come from a local transformation that is another one by now. The surveyor is
/// asked about it and about what was measured with it. False where it hasn't.
bool correctScaleOfFit(Workbench &bench, const QString &title);
