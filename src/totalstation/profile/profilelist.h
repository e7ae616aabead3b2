#pragma once

#include "link/secretkey.h"
#include "totalstation/profile/profilet2.h"
#include <vector>

class IniStore;

/// The stored total-station profiles, and the working copy of the selected one, which is what the driver uses.
class T2ProfileList {
public:
    CProfileT2 &working() { return m_working; }
    const CProfileT2 &working() const { return m_working; }
    const std::vector<CProfileT2> &stored() const { return m_stored; }
    QStringList names() const;
    int selectedIndex() const { return m_selected; }

    /// Stores the working profile, then adds one with default values and selects it.
    void AddProfile(const QString &name, bool isDistanceMeter = false);
    /// Copies the profile at `index` into the working profile, whose unstored changes are lost. Does nothing if `index`
    /// is invalid.
    void SelectProfile(int index);
    void StoreWorkingProfile();
    void DeleteProfile(int index);
    void DeleteAllProfiles() { *this = {}; }
    /// Corrects the target indexes of all profiles after the target at `index` was removed.
    void targetRemoved(int index);

    /// Replaces all profiles by those in `settings`. Like saving, this leaves the value Type in the group INSTRUMENT
    /// alone, which belongs to the choice of instrument.
    void LoadSettings(IniStore &settings, const SecretKey &secrets = SecretKey());
    void SaveSettings(IniStore &settings, const SecretKey &secrets = SecretKey());
    /// Converts the model id in a settings file without a version number, where three models had other ids.
    static t2::ModelId MapLegacyModelId(t2::ModelId id);

private:
    bool has(int index) const { return index >= 0 && index < int(m_stored.size()); }

    std::vector<CProfileT2> m_stored;
    CProfileT2 m_working;
    int m_selected = 0;
    int m_selectedDisto = 0;
};
