#pragma once

#include "gnss/drivers/radio/radiotypes.h"
#include "gnss/profile/g2config.h"
#include "gnss/services/settingrows.h"

/// Returns whether the profile's radio is set up with radioDialogRows(), because it reports its own options. RadioPage
/// is for the others.
bool hasRadioDialog(const structProfileG2 &profile);
QString radioDialogTitle(int radioModel);
/// Returns the rows for a radio that reports its own options. Editing a row changes `radio`, which must outlive the
/// rows.
SettingGroups radioDialogRows(const structProfileG2 &profile, G2DataRadioConfig &radio);

/// The settings of a satellite link, or of a radio whose options the program knows. Some of them are written to the
/// working profile at once.
class RadioPage {
public:
    /// Borrows `config`, which must outlive this object.
    RadioPage(CGPSConfig &config, int linkType);

    /// Returns an empty text for a link without such settings.
    QString title() const;
    /// Returns whether the settings must be read from the receiver first and written back at the end.
    bool isQueried() const;
    SettingGroups rows();

    G2DataRadioConfig radio;
    G2DataLBand beams; // as reported by the receiver

private:
    using Rows = std::vector<ReceiverSettingRow>;
    bool is(int radioModels) const { return m_profile.Radio.RadioModel & radioModels; }
    bool isTunedByPort() const;
    void addChannel(Rows &rows);
    void addFrequency(Rows &rows);
    void addProtocol(Rows &rows);
    void addSpacing(Rows &rows);
    void addPower(Rows &rows);
    Rows radioRows();
    Rows satelliteRows();
    ReceiverSettingRow frequencyList(settingrows::Choices entries);
    ReceiverSettingRow frequencyEntry(const QString &shown);
    ReceiverSettingRow rateList(int label, settingrows::Choices entries, int current);
    settingrows::Choices beamChoices() const;

    const ReceiverModelRecord &m_model;
    structProfileG2 &m_profile;
    int m_linkType;
};

/// Rows and lists shared by RadioPage and radioDialogRows().
namespace radiorows {

settingrows::Choices entriesOf(const G2RadioChoices &list);
settingrows::Choices channelsWithFrequency(const G2DataRadioConfig &radio);
ReceiverSettingRow scrambling(G2DataRadioConfig &radio, bool hasCodes);
ReceiverSettingRow squelch(G2DataRadioConfig &radio);

} // namespace radiorows
