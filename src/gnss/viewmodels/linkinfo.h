#pragma once

#include "gnss/drivers/g2base.h"

class CSurveyUtility;

/// Rows of label and value under one heading, which may be empty.
struct LinkInfoSection {
    QString heading;
    QList<std::pair<QString, QString>> rows;
};

/// The state of the correction link or, for the kinds LinkLBand, LinkPrecise and LinkStarFire, of that service.
std::vector<LinkInfoSection> linkInfo(int linkKind, const G2Data &data, const G2DriverState &state,
    const structProfileG2 &profile, const CSurveyUtility &units);
/// Asks the receiver for what that kind shows.
G2Verdict queryLinkInfo(int linkKind, G2Base &driver);
/// The handheld's own link in a word or two; empty when there is none.
QString internetStateText(InternetState state);
