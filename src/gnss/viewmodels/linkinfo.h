#pragma once

#include "gnss/drivers/g2base.h"

class CSurveyUtility;

/// A heading, which may be empty, and rows of label and value.
struct LinkInfoSection {
    QString heading;
    QList<std::pair<QString, QString>> rows;
};

/// Returns the state of the correction link; for LinkLBand, LinkPrecise and LinkStarFire that of the satellite service.
std::vector<LinkInfoSection> linkInfo(int linkKind, const G2Data &data, const G2DriverState &state,
    const structProfileG2 &profile, const CSurveyUtility &units);
/// Queries what linkInfo() shows for this kind of link.
G2Verdict queryLinkInfo(int linkKind, G2Base &driver);
/// Returns the state of the handheld's internet link in a word or two; an empty text if it is not in use.
QString internetStateText(InternetState state);
