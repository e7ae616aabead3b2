#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QDateTime>
#include <QtEndian>
#include <array>
#include <optional>

/// A text message cut at each comma, semicolon and asterisk that stands outside quotes and braces. Fields count from 1.
/// Looks into the message, which must outlive it.
class MessageFields {
public:
    explicit MessageFields(QByteArrayView message);

    int CountFields() const { return m_count; }
    /// Without the braces around it; empty when there is none.
    QByteArrayView GetField(int field) const
    {
        return field >= 1 && field <= std::min(m_count, most) ? m_fields[size_t(field - 1)] : QByteArrayView();
    }
    /// Missing when the field is empty or no number.
    std::optional<double> GetFieldDouble(int field) const;
    std::optional<int> GetFieldInt(int field) const; // its leading digits

private:
    static constexpr int most = 128; // more are counted, but not kept
    std::array<QByteArrayView, most> m_fields;
    int m_count = 0;
};

/// A position sentence has all its fields and its check value. Some receivers put more fields between them.
inline bool isCompleteGga(const MessageFields &fields) { return fields.CountFields() >= 16; }

std::optional<double> toNumber(QByteArrayView text);

/// Appends "*", the check value and the line end to a sentence that begins with "$".
void AppendNmeaChecksum(QByteArray &sentence);
/// False when the message has a check value of a known kind and it is wrong.
bool ValidateMessageChecksum(QByteArrayView message);
int ByteSum(QByteArrayView bytes); // modulo 256
quint32 messageCrc32(QByteArrayView bytes); // polynomial 0xEDB88320, begins with 0, not inverted

/// The date is ddmmyy, the time hhmmss; fractions of a second are dropped. What is missing or impossible in the date
/// is today's. Both are UTC.
QDateTime ParseNmeaDateTime(QByteArrayView date, QByteArrayView time, QDate today);
/// Degrees of a field such as 4807.038 (48 degrees, 7.038 minutes); south and west are negative.
std::optional<double> ParseNmeaAngle(QByteArrayView angle, QByteArrayView hemisphere);

QDateTime GpsTimeToDateTime(int week, quint32 secondsOfWeek);
struct GpsTime {
    int week = 0;
    quint32 seconds = 0;
};
GpsTime GpsWeekAndSeconds(const QDateTime &time);

/// Reads numbers out of a binary message. Beyond its end there are only zeros, and isComplete turns false.
class MessageBytes {
public:
    MessageBytes(QByteArrayView bytes, bool isBigEndian) : m_bytes(bytes), m_isBigEndian(isBigEndian) { }

    int GetUInt8(int position) { return get<quint8>(position); }
    int GetUInt16(int position) { return get<quint16>(position); }
    quint32 GetUInt32(int position) { return get<quint32>(position); }
    qint32 GetInt32(int position) { return get<qint32>(position); }
    float GetFloat32(int position) { return get<float>(position); }
    double GetFloat64(int position) { return get<double>(position); }
    QString GetString(int position, int length); // up to its first zero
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

/// A datum shift that changes with time: metres, radians and a plain factor, and their change a year.
struct DatumShift {
    double epoch = 2000; // of the values
    std::array<double, 3> translation{};
    std::array<double, 3> translationRate{};
    std::array<double, 3> rotation{};
    std::array<double, 3> rotationRate{};
    double scale = 0;
    double scaleRate = 0;
};
/// An earth-centred position of that year in the other datum; reversed, back again.
std::array<double, 3> TransformDatum(
    const DatumShift &shift, bool reverse, double year, const std::array<double, 3> &position);
