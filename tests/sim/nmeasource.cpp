#include "nmeasource.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double degree = M_PI / 180;
constexpr double metresOfLatitude = 111194.9; // per degree on a sphere, which is exact enough for a walk

QString angle(double degrees, int width, const char *hemispheres)
{
    const double size = std::abs(degrees);
    // The whole angle is rounded at once, so that 59.99999999 minutes never become 60.
    const qint64 units = std::llround(size * 60e8);
    return QString::asprintf("%0*lld%02lld.%08lld,%c", width, units / 6000000000LL, units / 100000000 % 60,
        units % 100000000, hemispheres[degrees < 0]);
}

} // namespace

QByteArray nmeaSentence(const QString &text)
{
    const QByteArray bytes = text.toLatin1();
    quint8 check = 0;
    for (const char byte : bytes)
        check ^= quint8(byte);
    return '$' + bytes + '*' + QByteArray::number(check, 16).rightJustified(2, '0').toUpper() + "\r\n";
}

NmeaSource::NmeaSource(const Settings &settings) : m_settings(settings), m_random(settings.seed)
{
    const struct {
        const char *talker;
        std::vector<int> numbers;
    } systems[] = {
        {"GP", {2, 5, 7, 13, 15, 18, 21, 26, 29, 30}},
        {"GL", {66, 67, 75, 76, 82, 83}},
        {"GA", {3, 8, 13, 24, 25}},
    };
    std::uniform_real_distribution<double> azimuth(0, 360), elevation(12, 85);
    for (const auto &system : systems)
        for (const int number : system.numbers)
            m_sky.push_back({system.talker, number, azimuth(m_random), elevation(m_random)});
}

void NmeaSource::moveTo(double latitude, double longitude)
{
    m_settings.latitude = latitude;
    m_settings.longitude = longitude;
    m_north = m_east = 0;
}

void NmeaSource::walk()
{
    if (m_settings.track == Standing)
        return;
    const double seconds = 1.0 / m_settings.rate;
    m_speed = 1.4;
    m_course
        += m_settings.track == Circling ? 4 * seconds : 10 * std::sin(double(m_epoch) / m_settings.rate / 15) * seconds;
    m_course = std::fmod(m_course + 360, 360);
    m_north += m_speed * seconds * std::cos(m_course * degree);
    m_east += m_speed * seconds * std::sin(m_course * degree);
}

NmeaSource::Epoch NmeaSource::next()
{
    walk();
    const Settings &s = m_settings;
    std::normal_distribution<double> noise;
    const double north = m_north + noise(m_random) * s.noiseFactor * s.sigmaNorth;
    const double east = m_east + noise(m_random) * s.noiseFactor * s.sigmaEast;
    Epoch epoch;
    epoch.latitude = s.latitude + north / metresOfLatitude;
    epoch.longitude = s.longitude + east / metresOfLatitude / std::cos(s.latitude * degree);
    epoch.height = s.height + noise(m_random) * s.noiseFactor * s.sigmaUp;

    const QDateTime time = s.start.addMSecs(m_epoch * 1000 / s.rate);
    ++m_epoch;
    const QString clock = time.toString(u"HHmmss.zzz").chopped(1);
    const QString place = angle(epoch.latitude, 2, "NS") + ',' + angle(epoch.longitude, 3, "EW");
    const int used = int(m_sky.size());
    const auto real = [](double value, int decimals) { return QString::number(value, 'f', decimals); };

    QByteArray &out = epoch.sentences;
    out += nmeaSentence("GNZDA," + clock + time.toString(u",dd,MM,yyyy") + ",00,00");
    out += nmeaSentence("GNRMC," + clock + (s.quality ? ",A," : ",V,") + (s.quality ? place : ",,,") + ','
        + real(m_speed * 3600 / 1852, 3) + ',' + real(m_course, 2) + ',' + time.toString(u"ddMMyy") + ",,,"
        + (s.quality == 4        ? 'R'
                : s.quality == 5 ? 'F'
                : s.quality == 2 ? 'D'
                : s.quality      ? 'A'
                                 : 'N'));
    if (s.quality)
        out += nmeaSentence("GNGGA," + clock + ',' + place + ',' + QString::number(s.quality) + ','
            + QString::number(used) + ",0.7," + real(epoch.height - s.separation, 4) + ",M," + real(s.separation, 4)
            + ",M," + (s.quality >= 2 ? real(s.correctionAge, 1) + ",0123" : ","));
    else
        out += nmeaSentence("GNGGA," + clock + ",,,,,0,00,99.9,,M,,M,,");
    out += satellites();
    out += nmeaSentence("GNGST," + clock + ",1.2," + real(std::max(s.sigmaNorth, s.sigmaEast), 4) + ','
        + real(std::min(s.sigmaNorth, s.sigmaEast), 4) + ",10.0," + real(s.sigmaNorth, 4) + ',' + real(s.sigmaEast, 4)
        + ',' + real(s.sigmaUp, 4));
    out += nmeaSentence("GNVTG," + real(m_course, 2) + ",T,,M," + real(m_speed * 3600 / 1852, 3) + ",N,"
        + real(m_speed * 3.6, 3) + ",K,A");
    return epoch;
}

/// Returns the GSA and GSV sentences. The satellites move by a degree in four minutes.
QByteArray NmeaSource::satellites() const
{
    const double turned = double(m_epoch) / m_settings.rate / 240;
    QByteArray used, view;
    int system = 0;
    for (const char *talker : {"GP", "GL", "GA"}) {
        std::vector<Satellite> mine;
        std::copy_if(m_sky.begin(), m_sky.end(), std::back_inserter(mine),
            [talker](const Satellite &satellite) { return qstrcmp(satellite.talker, talker) == 0; });
        QStringList numbers;
        for (const Satellite &satellite : mine)
            numbers += QString::number(satellite.number).rightJustified(2, u'0');
        numbers.resize(12);
        ++system;
        used += nmeaSentence("GNGSA,A,3," + numbers.join(u',') + ",1.3,0.7,1.1," + QString::number(system));
        const int sentences = int(mine.size() + 3) / 4;
        for (int sentence = 0; sentence < sentences; ++sentence) {
            QString text = QString::asprintf("%sGSV,%d,%d,%02d", talker, sentences, sentence + 1, int(mine.size()));
            for (size_t i = size_t(sentence) * 4; i < std::min(mine.size(), size_t(sentence) * 4 + 4); ++i)
                text += QString::asprintf(",%02d,%02d,%03d,%02d", mine[i].number, int(mine[i].elevation),
                    int(mine[i].azimuth + turned) % 360, 30 + int(mine[i].elevation / 5));
            view += nmeaSentence(text + ",1");
        }
    }
    return used + view;
}
