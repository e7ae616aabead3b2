#pragma once

#include "gnss/g2.h"

struct ShownLength;

// Models of the pages that edit a GNSS profile. Changes apply to the working profile at once.

/// Converts a typed length to metres; nullopt if it cannot be read. If the text still shows `before`, returns exactly
/// that value, because the text is rounded.
std::optional<double> typedLength(
    const CSurveyUtility &units, const QString &text, double before, QString *error = nullptr);

/// Selects the receiver model, its port and the serial port settings.
class ReceiverPage {
public:
    explicit ReceiverPage(G2 &gnss) : m_gnss(gnss) { }

    struct Lists {
        ChoiceList manufacturers;
        ChoiceList models;
        ChoiceList receiverPorts; // hidden if empty
        ChoiceList ports; // -1: Bluetooth
        ChoiceList bauds; // with those of BaudSearch
        ChoiceList parities;
        ChoiceList dataBits;
        ChoiceList stopBits;
        bool isBluetooth = false; // hides the settings of the serial port
        QString bluetoothDevice;
    };
    Lists GetLists() const;

    // Changing one of these settings disconnects the receiver, except for the data bits.
    void SetManufacturer(int code); // also selects a model
    void SetModel(int code);
    void SetReceiverPort(int port) { change(m_gnss.Config.Profile.GNSSPort, port); }
    void SetPort(int port) { change(m_gnss.Config.Profile.ReceiverPort.Port, port); }
    void SetBaud(int baud) { change(m_gnss.Config.Profile.ReceiverPort.Baud, baud); }
    void SetParity(int parity) { change(m_gnss.Config.Profile.ReceiverPort.Parity, parity); }
    void SetStopBits(int bits) { change(m_gnss.Config.Profile.ReceiverPort.StopBits, bits); }
    void SetDataBits(int bits) { m_gnss.Config.Profile.ReceiverPort.DataBits = bits; }

private:
    void change(int &setting, int value)
    {
        if (setting == value)
            return;
        m_gnss.Disconnect();
        setting = value;
    }

    G2 &m_gnss;
};

/// Selects the antenna, its measuring point and its height.
class AntennaPage {
public:
    AntennaPage(G2 &gnss, const GnssHost &host) : m_gnss(gnss), m_host(host) { }

    struct View {
        ChoiceList antennas;
        ChoiceList points; // measuring points of the antenna; hidden if the surveyor enters the dimensions
        bool takesOwnValues = false;
        QString description; // of the measuring point
        QString height; // in the project's unit
        QString phaseCentre; // millimetres, or "TBD" if only a connected receiver can tell
        QString vertical;
        QString horizontal;
        bool hidesDimensions = false; // the receiver does not report them
    };
    View GetView() const;

    // Arguments are texts as typed. A text that cannot be read changes nothing.
    void SetAntenna(int id);
    void SetPoint(int index) { m_gnss.Config.Profile.Antenna.AntModelOffset = index; }
    [[nodiscard]] std::optional<Failure> SetHeight(const QString &text);
    [[nodiscard]] std::optional<Failure> SetPhaseCentre(const QString &text)
    {
        return setMillimetres(text, m_gnss.Config.Profile.Antenna.AntUser0APCL1);
    }
    [[nodiscard]] std::optional<Failure> SetVertical(const QString &text)
    {
        return setMillimetres(text, m_gnss.Config.Profile.Antenna.AntUser0OffsetVert);
    }
    [[nodiscard]] std::optional<Failure> SetHorizontal(const QString &text)
    {
        return setMillimetres(text, m_gnss.Config.Profile.Antenna.AntUser0OffsetHorz);
    }
    void SetDescription(const QString &text) { m_gnss.Config.Profile.Antenna.AntUser0OffsetDesc = text.left(99); }

    /// Sends the antenna to a connected receiver, a second time if it refuses. G2::taskFinished() reports the outcome.
    void ApplyToReceiver() { m_gnss.SendAntenna(); }

private:
    [[nodiscard]] std::optional<Failure> setMillimetres(const QString &text, double &value);

    G2 &m_gnss;
    const GnssHost &m_host;
};

/// Settings for recording points automatically by distance or time.
class AutoRecordPage {
public:
    AutoRecordPage(CGPSConfig &config, const CSurveyUtility &units)
        : m_record(config.Profile.AutoRecord),
          m_units(units)
    {
    }

    ChoiceList GetMethods() const;
    bool ByDistance() const { return m_record.AutoRecordMode; }
    ShownLength GetDistance() const;
    QString GetTime() const { return QStringLiteral("%1s").arg(m_record.AutoRecordTime); }
    void SetMethod(int byDistance) { m_record.AutoRecordMode = byDistance; }
    bool SetDistance(const QString &text); // false if it is not a length greater than 0
    bool SetTime(const QString &text);

private:
    structAutoRecordG2 &m_record;
    const CSurveyUtility &m_units;
};

/// Edits one of the three sets of tolerances.
class TolerancePage {
public:
    TolerancePage(CGPSConfig &config, int set) : m_config(config), m_set(config.Profile.Tolerances[size_t(set)]) { }

    structToleranceG2 &Set() { return m_set; }
    ChoiceList GetSolutions() const; // that the receiver supports
    ChoiceList GetUsages() const;
    bool OffersElevationMask() const { return m_config.Model.ElevationMaskOption; }
    bool OffersPostProcessing() const { return m_config.Model.RawFormats || m_config.ViewDebug(); }

    enum Item { None, ElevationMask, Pdop, Satellites, Horizontal, Vertical, Observations, Usage, LoggingTime };
    struct Problem {
        Item item = None; // to be shown and edited
        QString message;
    };
    /// Returns what must be corrected before the page may close; nullopt if nothing.
    std::optional<Problem> Validate() const;

private:
    CGPSConfig &m_config;
    structToleranceG2 &m_set;
};
