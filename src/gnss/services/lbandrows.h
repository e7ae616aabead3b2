#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/profile/g2profile.h"
#include "gnss/services/settingrows.h"

class CSurveyUtility;

/// The settings of a satellite correction service (L-band). Some are stored in the receiver, others in the profile.
class LBandPage {
public:
    /// Borrows all arguments; they must outlive this object.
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
        QString label; // of the row with this value
    };
    /// Returns a value that is probably wrong, but may be sent if the surveyor insists; nullopt if there is none.
    std::optional<SuspectValue> check() const;

    G2DataLBandConfig settings;
    G2DataLBand state; // lists the satellites being tracked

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
