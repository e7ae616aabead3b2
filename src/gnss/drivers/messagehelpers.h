#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QDateTime>
#include <QtEndian>
#include <array>
#include <optional>

/// Splits a text message at each comma, semicolon and asterisk outside quotes and braces. Fields count from 1. Refers
/// to the message, which must outlive this object.
class MessageFields {
public:
    explicit MessageFields(QByteArrayView message);

    int CountFields() const { return m_count; }
    /// Returns a field without the braces around it; empty if there is no such field.
    QByteArrayView GetField(int field) const
    {
        return field >= 1 && field <= std::min(m_count, most) ? m_fields[size_t(field - 1)] : QByteArrayView();
    }
    /// nullopt if the field is empty or not a number.
    std::optional<double> GetFieldDouble(int field) const;
    std::optional<int> GetFieldInt(int field) const; // reads leading digits only

private:
    static constexpr int most = 128; // further fields are counted, but not stored
    std::array<QByteArrayView, most> m_fields;
    int m_count = 0;
};

/// Returns whether a GGA sentence has all its fields and a checksum. Some receivers insert further fields before the
/// checksum.
inline bool isCompleteGga(const MessageFields &fields) { return fields.CountFields() >= 16; }

std::optional<double> toNumber(QByteArrayView text);

/// Appends "*", the checksum and the line end to a sentence that begins with "$".
void AppendNmeaChecksum(QByteArray &sentence);
/// Returns false if the message has a checksum of a known kind, and it is wrong.
bool ValidateMessageChecksum(QByteArrayView message);
int ByteSum(QByteArrayView bytes); // modulo 256
quint32 messageCrc32(QByteArrayView bytes); // CRC-32 with start value 0 and without the final inversion

/// Parses a UTC date (ddmmyy) and time (hhmmss, with or without fractions of a second). Missing or impossible parts of
/// the date are taken from `today`.
QDateTime ParseNmeaDateTime(QByteArrayView date, QByteArrayView time, QDate today);
/// Converts a field such as 4807.038 (48 degrees, 7.038 minutes) to degrees; south and west are negative. Returns
/// nullopt if it is invalid.
std::optional<double> ParseNmeaAngle(QByteArrayView angle, QByteArrayView hemisphere);

QDateTime GpsTimeToDateTime(int week, quint32 secondsOfWeek);
struct GpsTime {
    int week = 0;
    quint32 seconds = 0;
};
GpsTime GpsWeekAndSeconds(const QDateTime &time);

/// Reads numbers from a binary message. Beyond its end they are 0, and isComplete() becomes false.
class MessageBytes {
public:
    MessageBytes(QByteArrayView bytes, bool isBigEndian) : m_bytes(bytes), m_isBigEndian(isBigEndian) { }

    int GetUInt8(int position) { return get<quint8>(position); }
    int GetUInt16(int position) { return get<quint16>(position); }
    quint32 GetUInt32(int position) { return get<quint32>(position); }
    qint32 GetInt32(int position) { return get<qint32>(position); }
    float GetFloat32(int position) { return get<float>(position); }
    double GetFloat64(int position) { return get<double>(position); }
    QString GetString(int position, int length); // ends at the first zero byte
    bool isComplete() const { return m_isComplete; }

private:
    template <class Number> Number get(int position)
    {
        if (position < 0 || position + qsizetype(sizeof(Number)) > m_bytes.size()) {
            m_isComplete = false;
            return {};
        }
        const char *at = m_bytes.data() + position;
        return m_isBigEndian ? qFromBigEndian<Number>(at) : qFromLittleEndian<Number>(at);
    }

    QByteArrayView m_bytes;
    bool m_isBigEndian;
    bool m_isComplete = true;
};

/// A datum transformation that changes with time: metres, radians and a scale difference, and their changes per year.
struct DatumShift {
    double epoch = 2000; // year for which the values hold
    std::array<double, 3> translation{};
    std::array<double, 3> translationRate{};
    std::array<double, 3> rotation{};
    std::array<double, 3> rotationRate{};
    double scale = 0;
    double scaleRate = 0;
};
/// Transforms an earth-centred position of the given year to the other datum, or back if `reverse`.
std::array<double, 3> TransformDatum(
    const DatumShift &shift, bool reverse, double year, const std::array<double, 3> &position);
