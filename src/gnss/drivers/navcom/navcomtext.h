#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/g2verdict.h"
#include "gnss/drivers/messagehelpers.h"

namespace navcom {

/// A command or an answer. Field 1 is its name with the brackets. The other fields have no surrounding spaces.
class Line {
public:
    explicit Line(const QByteArray &line);

    const QByteArray &text() const { return m_text; }
    QByteArray name() const { return field(1); }
    QByteArray rest() const { return m_text.mid(name().size()).trimmed(); }
    int count() const { return int(m_fields.size()); }
    QByteArray field(int number) const { return m_fields.value(number - 1); }
    QString string(int number) const { return QString::fromLatin1(field(number)).remove(u'"'); }
    std::optional<double> number(int number) const { return toNumber(field(number)); }
    int integer(int number) const { return field(number).toInt(); }

private:
    QByteArray m_text;
    QByteArrayList m_fields;
};

/// An angle in degrees, minutes and seconds, as commands take it. `degrees` has the sign, even if it is 0.
struct SplitAngle {
    SplitAngle(double angle, int decimalsOfSeconds);
    double degrees;
    double minutes;
    double seconds;
};

// These functions return false if the answer lacks fields.
bool readBatteries(const Line &line, G2DataHardware &hardware);
bool readStationPosition(const Line &line, G2DataPosGeod &place); // "[REFSTNPOS]" or "[BASEINFOA]"
bool readRadioStatus(const Line &line, G2DataRadio &radio);
bool readRadioSettings(const Line &line, G2DataRadioConfig &radio);
bool readQuickStart(const Line &line, G2DataLBand &band);
bool readMemory(const Line &line, const QByteArray &drive, G2DataFileList &files);

void readVersion(const Line &line, G2DataHardware &hardware);
/// Returns whether the receiver may track GLONASS.
bool readOptions(const Line &line, G2DataHardware &hardware);
/// Parses one line of a file listing. Returns the verdict on the command with the last line; the last file then counts
/// as the one being logged.
Reply readDirectory(const Line &line, G2DataFileList &files);

} // namespace navcom
