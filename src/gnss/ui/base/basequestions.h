#pragma once

class QString;
struct BaseSite;
struct GeodeticPosition;
struct GnssDesk;

// What the surveyor is asked and told before and after a base sends its position; BaseCheck knows when.

/// Asks about all that speaks against the position. A base that runs is ended for it, since only then the receiver
/// tells where it stands. The title is that of the window which asks. False: no base may start there.
bool ConfirmBaseSite(GnssDesk &desk, const QString &title, BaseSite &site);

/// Gives the profile the position on which the base is started next.
void SetBaseMark(GnssDesk &desk, const GeodeticPosition &mark);

/// Before the link of the base starts: since its site was chosen, the receiver may have been carried on, its antenna
/// changed, and its point corrected.
bool MayStartOnSite(GnssDesk &desk, const QString &title);

/// After a change of the antenna, of points, or of what their coordinates depend on. A base that no longer fits is
/// started again where it stands by now, or ended. One that was left running out of reach is told about.
void FollowEntries(GnssDesk &desk);

/// After the height to the phase centre was changed: a base that was left running out of reach goes on with the one
/// that it was started with.
void TellOfLeftAntenna(GnssDesk &desk, double heightBefore);

/// For a window that has ended a base and is left without another.
bool AskToStartAgain();
