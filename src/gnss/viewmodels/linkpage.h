#pragma once

#include "gnss/g2.h"

/// The settings of the correction link. Changes apply to the working profile at once.
class LinkPage {
public:
    explicit LinkPage(G2 &gnss) : m_gnss(gnss), m_config(gnss.Config), m_profile(gnss.Config.Profile) { }

    enum Row { Link, ReceiverPort, Baud, Parity, DataBits, StopBits, Flow, Format, RtcmContent, ReferenceId, RowCount };
    /// Lists for all rows; empty for a row that does not apply.
    using Lists = std::array<ChoiceList, RowCount>;
    /// Returns the lists for the working profile. If its link, port, format, content or station is not offered, the
    /// profile gets the first one that is.
    Lists GetLists();
    /// Returns whether an open link must be closed before this value is chosen.
    bool ClosesLink(Row row, int value) const;
    void Choose(Row row, int value);

    bool IsLinkOpen() const { return m_gnss.DriverState().LinkState != LinkIsClosed; }
    enum class Settings { None, Radio, Modem };
    Settings GetSettings() const;

private:
    bool isReference() const { return m_profile.GNSSMode == InstrumentKind::GnssReference; }
    int &valueOf(Row row) const;
    int linkCode() const;
    ChoiceList stored(Row row, std::vector<ChoiceList::Choice> choices);
    std::vector<ChoiceList::Choice> links() const;
    std::vector<ChoiceList::Choice> receiverPorts() const;
    std::vector<ChoiceList::Choice> stations() const;
    void addSerialRows(Lists &lists);
    void addFormatRows(Lists &lists);

    G2 &m_gnss;
    CGPSConfig &m_config;
    structProfileG2 &m_profile;
};
