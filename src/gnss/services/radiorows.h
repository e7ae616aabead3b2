#pragma once

#include "gnss/drivers/radio/radiotypes.h"
#include "gnss/profile/g2config.h"
#include "gnss/services/settingrows.h"

/// True for the radios that bring their own lists; the others are set up by RadioPage.
bool hasRadioDialog(const structProfileG2 &profile);
QString radioDialogTitle(int radioModel);
/// The rows of such a radio, which change the settings in place.
SettingGroups radioDialogRows(const structProfileG2 &profile, G2DataRadioConfig &radio);

/// The settings of a radio whose choices the program knows, or of a satellite link. A few of them go into the working
/// profile at once.
class RadioPage {
public:
    /// The configuration is borrowed.
    RadioPage(CGPSConfig &config, int linkType);

    /// Empty for a link that has no such settings.
    QString title() const;
    /// The settings are read from the receiver first, and written back at the end.
    bool isQueried() const;
    SettingGroups rows();

    G2DataRadioConfig radio;
    G2DataLBand beams; // as the receiver has reported them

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

/// Rows that both kinds of radio have.
namespace radiorows {

settingrows::Choices entriesOf(const G2RadioChoices &list);
settingrows::Choices channelsWithFrequency(const G2DataRadioConfig &radio);
ReceiverSettingRow scrambling(G2DataRadioConfig &radio, bool hasCodes);
ReceiverSettingRow squelch(G2DataRadioConfig &radio);

} // namespace radiorows
