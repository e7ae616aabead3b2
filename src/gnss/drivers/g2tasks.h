#pragma once

#include "gnss/drivers/g2receiver.h"

/// A request for which the surveyor waits: the texts that he reads meanwhile, and the operation.
struct G2Task {
    QString title;
    QString text; // shown until the driver reports progress
    QString failure; // shown if the driver gives no reason of its own
    G2Receiver::Operation operation;
};

namespace g2tasks {

G2Task connectReceiver();
G2Task setUpCorrectionLink(const G2LinkRequest &request); // also reads and writes the settings of the receiver's radio
G2Task queryLogging(); // afterwards the state has LoggingState and CurrentLogFile
G2Task queryReceiverInfo(); // afterwards the data have the receiver's texts about itself
G2Task queryConstellations(); // afterwards the state has SelectedConstellations
G2Task setConstellations(int systems);
G2Task closeCorrectionLink(); // and continues as a rover
G2Task measureOwnPosition(); // ends the work of a base, which stops sending
/// Returns the request for the profile's link, as a rover or a base.
G2LinkRequest linkOf(const structProfileG2 &profile);
G2Task readSourceTable(bool throughReceiver);
G2Task connectMountpoint(); // the one in the profile
G2Task formatStorage();
G2Task configureLBand(const QString &title);
G2Task queryLBand(const QString &title);

} // namespace g2tasks
