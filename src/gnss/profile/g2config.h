#pragma once

#include "coordsys/gpsposition.h"
#include "foundation/failure.h"
#include "gnss/data/receivermodel.h"
#include "gnss/profile/g2antenna.h"
#include "gnss/profile/g2profile.h"
#include "link/secretkey.h"

class CSurveyUtility;
class IniStore;

/// The stored GNSS profiles, and the working profile that is edited and used. Functions that return a ChoiceList fill
/// combo boxes.
class CGPSConfig {
public:
    /// The working profile. `Model` describes its receiver, `Antennas` is the catalogue.
    structProfileG2 Profile;
    ReceiverModelRecord Model;
    const G2AntennaList Antennas;
    std::optional<G2Antenna> ReportedAntenna; // by the connected receiver; used instead of the catalogue's dimensions
    /// The model's record with what the connected receiver reported about its equipment. It is used instead of the
    /// record in the receiver table.
    std::optional<ReceiverModelRecord> ReportedModel;
    CorrectionServices Services;
    SecretKey Key; // encrypts PINs and passwords in the settings file

    CGPSConfig();
    void Reset(); // removes the stored profiles and resets the working one

    // Settings file; the caller opens and saves it
    /// Reads the profiles and the access data of correction services. Returns the stored instrument type, or None if
    /// the file has none.
    InstrumentKind LoadProfiles(IniStore &settings);
    /// Writes the profiles and the access data of correction services. Returns `instrumentType`; without any profile,
    /// creates the default ones first and returns None.
    InstrumentKind SaveProfiles(IniStore &settings, InstrumentKind instrumentType, int handheldModel = 0);
    void ResetProfile();
    /// Adds the sample profiles. Some handhelds have a built-in receiver, which gets a profile too; `handheldModel`
    /// identifies them.
    void CreateDefaultProfiles(int handheldModel);

    // Stored profiles
    int GetCount() const { return int(m_profiles.size()); }
    const structProfileG2 &GetAt(int index) const { return m_profiles[size_t(index)]; }
    /// Copies the working profile to the end of the stored ones under this name and mode, and selects the copy.
    void AddProfile(const QString &name, InstrumentKind mode);
    /// Makes a stored profile the working one. An index out of range changes nothing in the working profile.
    void SelectProfile(int index);
    /// Copies the working profile back to the stored profile that it came from.
    void StoreCurrentProfile();
    void DeleteProfile(int index);
    int GetSelected(InstrumentKind mode) const; // index, or -1 if none is selected
    /// Returns the stored profiles of a mode. The selected one becomes the working profile; if it was deleted, the
    /// nearest in the list is selected.
    ChoiceList FillProfileCombo(InstrumentKind mode);

    // Model
    static quint32 GetManufacturerCode(quint32 modelCode) { return modelCode & 0xFFFF0000u; }
    /// Sets Model. Returns false, and changes nothing, if the code is unknown.
    bool SetModel(quint32 modelCode);
    bool LoadCurrentModel() { return SetModel(Profile.GNSSModel); }
    /// Returns the manufacturers that have a model for the profile's mode. FillModelCombo() returns the models of one
    /// of them.
    ChoiceList FillManufacturerCombo() const;
    ChoiceList FillModelCombo(quint32 manufacturerCode) const;
    ChoiceList FillCorrectionFormats() const;
    static bool IsOptionSet(const QByteArray &options, int position);
    static int PortIndexToBit(int port);
    /// Offers options for testing, such as plain NMEA receivers as references.
    void SetViewDebug(bool on) { m_viewDebug = on; }
    bool ViewDebug() const { return m_viewDebug; }

    /// Corrects settings of the working profile that its receiver model does not support.
    void NormaliseProfile(InstrumentKind instrumentType);

    std::optional<G2Antenna> CurrentAntenna() const;
    /// Returns a failure if a measured height is negative, greater than highestAntennaMetres, or a slant height shorter
    /// than the measuring point's distance from the antenna axis.
    [[nodiscard]] std::optional<Failure> CheckAntennaHeight(double metres, const CSurveyUtility &units) const;
    /// Returns whether the surveyor must check the antenna height: if it is impossible, or if it is 0 and
    /// ConfirmAntenna() was last called for another profile. New profiles have a height of 0, which is rarely right in
    /// the field.
    bool NeedsAntennaCheck() const;
    void ConfirmAntenna() { m_profileWithAntenna = {Profile.GNSSMode, Profile.GNSSProfile}; }
    double GetAntennaHeight(int type) const { return antennaHeight(CurrentAntenna(), Profile.Antenna, type); }

    /// Returns the tolerances as lines for the raw data file.
    QStringList GetToleranceText(const CSurveyUtility &units) const;

private:
    int *selectionOf(InstrumentKind mode);
    int modesOf(const ReceiverModelRecord &model) const;

    std::vector<structProfileG2> m_profiles; // of all modes, in the order of the settings file
    int m_selectedDemo = 0;
    int m_selectedRover = 0;
    int m_selectedReference = 0;
    bool m_viewDebug = false;
    /// Profile with a confirmed antenna height; a rover and a base may share a name.
    std::pair<InstrumentKind, QString> m_profileWithAntenna;
};
