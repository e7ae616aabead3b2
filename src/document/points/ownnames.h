#pragma once

class LXDocQM;

/// A point whose name has blanks is written under another one, since lines part their points by blanks, and has its own
/// beside that as an identifier. After reading, it has its own again, also for all that refers to it.
void takeOwnNames(LXDocQM &file);
