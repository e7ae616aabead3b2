#pragma once

#include "gnss/drivers/g2receiver.h"

/// A request that takes long enough to be watched: what the waiting surveyor reads, and what is done.
struct G2Task {
    QString title;
    QString text; // until the driver reports progress
    QString failure; // when the driver gives no reason of its own
    G2Receiver::Operation operation;
};

namespace g2tasks {

G2Task connectReceiver();
G2Task setUpCorrectionLink(const G2LinkRequest &request); // also the receiver's radio
G2Task queryLogging(); // then the state tells whether the receiver logs, and into which file
G2Task queryReceiverInfo(); // then the data hold what the receiver told
G2Task queryConstellations(); // then the state holds them as SelectedConstellations
G2Task setConstellations(int systems);
G2Task closeCorrectionLink(); // and goes on as a plain rover
G2Task measureOwnPosition(); // of a base, which sends nothing from then on
G2LinkRequest linkOf(const structProfileG2 &profile); // as its role needs it
G2Task readSourceTable(bool throughReceiver);
G2Task connectMountpoint(); // of the profile
G2Task formatStorage();
G2Task configureLBand(const QString &title);
G2Task queryLBand(const QString &title);

} // namespace g2tasks
