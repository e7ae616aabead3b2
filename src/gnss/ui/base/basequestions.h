#pragma once

class QString;
struct BaseSite;
struct GnssDesk;

// What the surveyor is asked and told before and after a base sends its position; BaseCheck knows when.

/// Asks about all that speaks against the position. A base that runs is ended for it, since only then the receiver
/// tells where it stands. The title is that of the window which asks. False: no base may start there.
bool ConfirmBaseSite(GnssDesk &desk, const QString &title, BaseSite &site);

/// Before the link of the base starts: since its site was chosen, the receiver may have been carried on, and its
/// antenna changed.
bool MayStartOnSite(GnssDesk &desk, const QString &title);

/// After a change of the antenna or its height. A base that no longer fits is started again on its mark, or ended.
void FollowAntenna(GnssDesk &desk);

/// For a window that has ended a base and is left without another.
bool AskToStartAgain();
