#pragma once

class LXDocQM;

/// A point whose name has blanks is written under another one, since lines part their points by blanks, and has its own
/// beside that as an identifier. After reading, it has its own again, also for all that refers to it.
void takeOwnNames(LXDocQM &file);

/// Points of a design that has gone may have stayed for a road that runs through them. Where the new file has their
/// names elsewhere, they get others, also in these roads. Both are in the same units.
void leaveNamesTo(const LXDocQM &file, LXDocQM &design);
