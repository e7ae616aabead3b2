#pragma once

#include "coordsys/gpsposition.h"
#include "foundation/failure.h"
#include "gnss/data/receivermodel.h"
#include "gnss/profile/g2antenna.h"
#include "gnss/profile/g2profile.h"
#include "link/secretkey.h"

class CSurveyUtility;
class IniStore;

/// The GNSS profiles: those stored, and the working one that is edited and used. ChoiceList and its selected entry are
/// for combo boxes.
class CGPSConfig {
public:
    /// The working profile, and its model and the antennas.
    structProfileG2 Profile;
    ReceiverModelRecord Model;
    const G2AntennaList Antennas;
    std::optional<G2Antenna> ReportedAntenna; // by the connected receiver; it counts before the catalogue's
    /// The model as the connected receiver has turned out to be; it stands in for the table's row.
    std::optional<ReceiverModelRecord> ReportedModel;
    CorrectionServices Services;
    SecretKey Key; // protects PINs and passwords in the settings file

    CGPSConfig();
    void Reset(); // no stored profiles, everything as at first

    // Settings file. The store's groups are in memory already, or are written by the caller.
    /// Returns the stored instrument type.
    InstrumentKind LoadProfiles(IniStore &settings);
    /// Creates the default profiles when there are none. Returns the instrument type, which is then none.
    InstrumentKind SaveProfiles(IniStore &settings, InstrumentKind instrumentType, int handheldModel = 0);
    void ResetProfile();
    /// Some handhelds have a receiver of their own; their model number says which.
    void CreateDefaultProfiles(int handheldModel);

    // Stored profiles
    int GetCount() const { return int(m_profiles.size()); }
    const structProfileG2 &GetAt(int index) const { return m_profiles[size_t(index)]; }
    /// Stores a copy of the working profile under this name and mode, and selects it.
    void AddProfile(const QString &name, InstrumentKind mode);
    /// Makes the stored profile the working one; without one nothing changes.
    void SelectProfile(int index);
    /// Stores the working profile back where it came from.
    void StoreCurrentProfile();
    void DeleteProfile(int index);
    int GetSelected(InstrumentKind mode) const; // -1 none
    /// The stored profiles of a mode. The selected one, or the nearest in the list, becomes the working profile.
    ChoiceList FillProfileCombo(InstrumentKind mode);

    // Model
    static quint32 GetManufacturerCode(quint32 modelCode) { return modelCode & 0xFFFF0000u; }
    /// False, and nothing changes, when there is no such model.
    bool SetModel(quint32 modelCode);
    bool LoadCurrentModel() { return SetModel(Profile.GNSSModel); }
    /// Makers that have a model for the profile's mode, and the models of one of them.
    ChoiceList FillManufacturerCombo() const;
    ChoiceList FillModelCombo(quint32 manufacturerCode) const;
    ChoiceList FillCorrectionFormats() const;
    static bool IsOptionSet(const QByteArray &options, int position);
    static int PortIndexToBit(int port);
    /// Shows what is for testing: plain NMEA receivers as references, among others.
    void SetViewDebug(bool on) { m_viewDebug = on; }
    bool ViewDebug() const { return m_viewDebug; }

    /// Makes the working profile agree with what its receiver can do.
    void NormaliseProfile(InstrumentKind instrumentType);

    std::optional<G2Antenna> CurrentAntenna() const;
    /// Refuses a measured height that is negative, absurd, or a slant shorter than the antenna's radius.
    [[nodiscard]] std::optional<Failure> CheckAntennaHeight(double metres, const CSurveyUtility &units) const;
    /// The height is impossible, or 0, which is the rule in a new profile and the exception in the field: the surveyor
    /// is to see it once.
    bool NeedsAntennaCheck() const;
    void ConfirmAntenna() { m_profileWithAntenna = {Profile.GNSSMode, Profile.GNSSProfile}; }
    double GetAntennaHeight(int type) const { return antennaHeight(CurrentAntenna(), Profile.Antenna, type); }

    /// The tolerances as lines for the raw data file.
    QStringList GetToleranceText(const CSurveyUtility &units) const;

private:
    int *selectionOf(InstrumentKind mode);
    int modesOf(const ReceiverModelRecord &model) const;

    std::vector<structProfileG2> m_profiles; // of all modes, in the order of the file
    int m_selectedDemo = 0;
    int m_selectedRover = 0;
    int m_selectedReference = 0;
    bool m_viewDebug = false;
    std::pair<InstrumentKind, QString> m_profileWithAntenna; // rover and base may have one name
};
