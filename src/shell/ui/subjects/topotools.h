#pragma once

struct Workbench;

/// The two resting bars, and what typed points have to do with codes and figures.
void installTopoTools(Workbench &bench);
