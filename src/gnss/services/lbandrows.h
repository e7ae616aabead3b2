#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/profile/g2profile.h"
#include "gnss/services/settingrows.h"

class CSurveyUtility;

/// The settings of a receiver's satellite correction service. Some are the receiver's, the others the profile's.
class LBandPage {
public:
    /// All are borrowed.
    LBandPage(structProfileG2 &profile, CorrectionServices &services, const CSurveyUtility &units)
        : m_profile(profile),
          m_services(services),
          m_units(units)
    {
    }

    enum Family { None, StarFire, OmniStar, Precise };
    Family family() const;
    QString title() const;
    SettingGroups rows();

    struct SuspectValue {
        QString text;
        QString label; // of its row
    };
    /// A value that is probably wrong; the surveyor may send it all the same.
    std::optional<SuspectValue> check() const;

    G2DataLBandConfig settings;
    G2DataLBand state; // for the satellites that are tracked

private:
    ReceiverSettingRow serviceSwitch();
    SettingGroups starFireRows();
    SettingGroup satelliteRows();
    SettingGroup casterRows();
    SettingGroup datumRows();
    SettingGroups omniStarRows();
    ReceiverSettingRow omniStarBeams();
    SettingGroups preciseRows();
    ReceiverSettingRow userBand(const QString &description);
    ReceiverSettingRow offset(int label, double &metres);

    structProfileG2 &m_profile;
    CorrectionServices &m_services;
    const CSurveyUtility &m_units;
};
