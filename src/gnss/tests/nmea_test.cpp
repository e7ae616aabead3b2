#include "gnss/drivers/messagehelpers.h"
#include "gnss/drivers/nmea/nmeadecoder.h"
#include <gtest/gtest.h>

namespace {

QByteArray checked(QByteArray sentence)
{
    AppendNmeaChecksum(sentence);
    return sentence.trimmed();
}

const QDate today(2026, 5, 4);

struct Receiver {
    NmeaDecoder decoder;
    G2Data data;
    double antennaHeight = 0;

    NmeaDecoder::ParseResult take(const QByteArray &sentence) { return takeRaw(checked(sentence)); }
    NmeaDecoder::ParseResult takeRaw(const QByteArray &sentence)
    {
        return decoder.Decode(sentence, {antennaHeight, today}, data);
    }
};

} // namespace

TEST(MessageHelpers, CutsFieldsOutsideQuotesAndBraces)
{
    const MessageFields gga("$GPGGA,1,,3*5A");
    EXPECT_EQ(gga.CountFields(), 5);
    EXPECT_EQ(gga.GetField(1), "$GPGGA");
    EXPECT_TRUE(gga.GetField(3).isEmpty());
    EXPECT_EQ(gga.GetField(5), "5A");
    EXPECT_TRUE(gga.GetField(6).isEmpty());

    const MessageFields braces("a,{b,c},d");
    EXPECT_EQ(braces.CountFields(), 3);
    EXPECT_EQ(braces.GetField(2), "b,c");
    EXPECT_EQ(MessageFields("x,\"p,q\",y").GetField(2), "\"p,q\"");
    EXPECT_EQ(MessageFields("").CountFields(), 0);
    EXPECT_FALSE(MessageFields("a,b").GetFieldDouble(2));
}

TEST(MessageHelpers, KnowTheCheckValuesOfReceivers)
{
    EXPECT_EQ(checked("$GPGGA,123519.00,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,").right(3), "*69");
    const struct {
        const char *name;
        QByteArray message;
        bool isValid;
    } rows[] = {
        {"NMEA", "$GPZDA,201530.00,4,7,2014,00,00*67", true}, // example from an explanation of the standard
        {"damaged NMEA", "$GPZDA,201530.00,4,7,2013,00,00*67", false},
        {"no number", "$GPZDA,201530.00,4,7,2014,00,00*6x", false},
        {"without", "$GPZDA,201530.00,4,7,2014,00,00", true},
        {"CRC-32", "#BESTPOSA,COM1,0,90.5,FINESTEERING,1949,403742.000*4b443183", true},
        {"damaged CRC-32", "#BESTPOSA,COM1,0,90.5,FINESTEERING,1948,403742.000*4b443183", false},
        {"packet", QByteArray::fromHex("020040024142c503"), true},
        {"damaged packet", QByteArray::fromHex("020040024142c603"), false},
    };
    for (const auto &row : rows)
        EXPECT_EQ(ValidateMessageChecksum(row.message), row.isValid) << row.name;
    EXPECT_EQ(messageCrc32("123456789"), 0x2DFD2D88u); // CRC-32 without the inversions at its start and end
}

TEST(MessageHelpers, ReadAnglesAndTimes)
{
    EXPECT_NEAR(*ParseNmeaAngle("4807.038", "N"), 48.1173, 1e-12);
    EXPECT_NEAR(*ParseNmeaAngle("01131.000", "W"), -11.516666666666667, 1e-12);
    for (const char *wrong : {".5", "", "4807", "4861.0", "4x07.0", "-407.0", "48-7.0"})
        EXPECT_FALSE(ParseNmeaAngle(wrong, "N")) << wrong;
    EXPECT_FALSE(ParseNmeaAngle("4807.038", ""));

    const auto utc = [](int y, int m, int d, int h, int min, int s) {
        return QDateTime(QDate(y, m, d), QTime(h, min, s), Qt::UTC);
    };
    EXPECT_EQ(ParseNmeaDateTime("040714", "201530.75", today), utc(2014, 7, 4, 20, 15, 30).addMSecs(750));
    EXPECT_EQ(ParseNmeaDateTime("010299", "000000", today), utc(2026, 2, 1, 0, 0, 0));
    EXPECT_EQ(ParseNmeaDateTime("", "120000", today), utc(2026, 5, 4, 12, 0, 0));

    EXPECT_EQ(GpsTimeToDateTime(0, 0), utc(1980, 1, 6, 0, 0, 0));
    const GpsTime time = GpsWeekAndSeconds(utc(1980, 1, 13, 12, 0, 0));
    EXPECT_EQ(time.week, 1);
    EXPECT_EQ(time.seconds, 43200u);
    EXPECT_EQ(GpsTimeToDateTime(2000, 302400), utc(2018, 5, 9, 12, 0, 0));
}

TEST(MessageHelpers, ReadBinaryNumbersInsideTheMessage)
{
    const QByteArray message = QByteArray::fromHex("3ff8000000000000 fffe 41420043");
    MessageBytes big(message, true);
    EXPECT_EQ(big.GetFloat64(0), 1.5);
    EXPECT_EQ(big.GetUInt16(8), 0xfffe);
    EXPECT_EQ(big.GetString(10, 4), "AB");
    EXPECT_TRUE(big.isComplete());
    EXPECT_EQ(big.GetUInt32(11), 0u);
    EXPECT_FALSE(big.isComplete());
    EXPECT_EQ(MessageBytes(message, false).GetUInt16(8), 0xfeff);
}

TEST(MessageHelpers, ShiftDatumsWithTime)
{
    const std::array<double, 3> position{3980574.2, 966.0, 4966824.5};
    EXPECT_EQ(TransformDatum({}, true, 2010, position), position);
    DatumShift shift;
    shift.translation = {1, 2, 3};
    shift.translationRate = {0.1, 0, 0};
    shift.scale = 1e-6;
    const auto shifted = TransformDatum(shift, false, 2010, {1e6, 0, 0});
    EXPECT_NEAR(shifted[0], 1e6 + 1 + 2.0, 1e-8);
    EXPECT_NEAR(shifted[1], 2, 1e-12);
}

TEST(Nmea, APositionFillsTheState)
{
    Receiver receiver;
    receiver.antennaHeight = 2.0;
    EXPECT_EQ(
        receiver.take("$GPGGA,123519.00,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,"), NmeaDecoder::NewPosition);
    const G2DataPosition &position = receiver.data.Position;
    EXPECT_NEAR(position.Geodetic.Latitude, 48.1173, 1e-12);
    EXPECT_NEAR(position.Geodetic.Longitude, 11.516666666666667, 1e-12);
    EXPECT_NEAR(position.Geodetic.Height, 590.3, 1e-9);
    EXPECT_EQ(position.SolutionType, SOLUTION_AUTONOMOUS);
    EXPECT_NEAR(position.Geodetic.SigmaLatitude, 3.6, 1e-12);
    EXPECT_NEAR(position.Geodetic.SigmaHeight, 3.6, 1e-12);
    EXPECT_EQ(receiver.data.Satellites.SatellitesUsed, 8);
    EXPECT_EQ(position.AntennaHeight, 2.0);

    EXPECT_FALSE(receiver.decoder.LacksSeparation());

    // Some receivers append further fields.
    EXPECT_EQ(
        receiver.take("$GPGGA,123519.20,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,,7"), NmeaDecoder::NewPosition);

    receiver.take("$GPGGA,123519.50,4807.038,S,01131.000,W,4,08,0.8,,M,,M,1.5,0012");
    // The height is missing, and that of the previous epoch must not be used.
    EXPECT_EQ(position.SolutionType, SOLUTION_NONE);
    receiver.take("$GPGGA,123520.00,4807.038,S,01131.000,W,4,08,0.8,592.3,M,,M,1.5,0012");
    EXPECT_TRUE(receiver.decoder.LacksSeparation());
    EXPECT_NEAR(position.Geodetic.Latitude, -48.1173, 1e-12);
    EXPECT_NEAR(position.Geodetic.Longitude, -11.516666666666667, 1e-12);
    EXPECT_NEAR(position.Geodetic.Height, 590.3, 1e-9);
    EXPECT_EQ(position.SolutionType, SOLUTION_FIXED);
    EXPECT_NEAR(position.Geodetic.SigmaLongitude, 0.008, 1e-12);
    EXPECT_EQ(receiver.data.Correction.ReferenceId, "0012");
    EXPECT_EQ(receiver.data.Correction.CorrectionAge, 1.5);

    receiver.take("$GPGGA,123521.00,4807.038,S,01131.000,W,1,08,0.8,592.3,M,,M,,");
    EXPECT_EQ(receiver.data.Correction.CorrectionAge, noCorrections);
}

TEST(Nmea, QualityBecomesSolution)
{
    const struct {
        const char *quality;
        int solution;
    } rows[] = {
        {"0", SOLUTION_NONE},
        {"1", SOLUTION_AUTONOMOUS},
        {"2", SOLUTION_DGPS},
        {"3", SOLUTION_FIXED},
        {"4", SOLUTION_FIXED},
        {"5", SOLUTION_FLOAT},
        {"6", SOLUTION_NONE},
        {"9", SOLUTION_SBAS},
        {"", SOLUTION_NONE},
    };
    for (const auto &row : rows) {
        Receiver receiver;
        receiver.take(QByteArray("$GNGGA,123519,4807.038,N,01131.000,E,") + row.quality + ",08,0.9,545.4,M,46.9,M,,");
        EXPECT_EQ(receiver.data.Position.SolutionType, row.solution) << row.quality;
    }
    Receiver receiver;
    receiver.take("$GNGGA,123519,4807.038,N,01131.000,E,4,08,0.9,545.4,M,46.9,M,,");
    receiver.take("$GNGGA,123520,,,,,4,08,0.9,545.4,M,46.9,M,,"); // without a position, the quality does not matter
    EXPECT_EQ(receiver.data.Position.SolutionType, SOLUTION_NONE);
}

TEST(Nmea, DamagedSentencesChangeNothing)
{
    const QByteArray good = checked("$GPGGA,123519,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,");
    QByteArray damaged = checked("$GPGGA,123520,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,");
    damaged[16] = '9';
    const struct {
        const char *name;
        QByteArray sentence;
        NmeaDecoder::ParseResult result;
    } rows[] = {
        {"another digit", damaged, NmeaDecoder::Damaged},
        {"cut check value", good.chopped(1), NmeaDecoder::Damaged},
        {"cut before the check value", "$GPGST,123519,1.2,3.4,2.1,45,2.3,1.9,0.0", NmeaDecoder::Damaged},
        {"no sentence", "garbage", NmeaDecoder::Nothing},
        {"another sentence", checked("$GPXTE,A,A,0.67,L,N"), NmeaDecoder::Nothing},
        {"a cut sentence before a whole one", "$GPGGA,1235" + checked("$GPVTG,90.0,T,,M,19.4,N,36.0,K"),
            NmeaDecoder::Information},
    };
    Receiver receiver;
    ASSERT_EQ(receiver.takeRaw(good), NmeaDecoder::NewPosition);
    const G2DataPosGeod before = receiver.data.Position.Geodetic;
    for (const auto &row : rows)
        EXPECT_EQ(receiver.takeRaw(row.sentence), row.result) << row.name;
    EXPECT_EQ(receiver.data.Position.Geodetic, before);
    EXPECT_EQ(receiver.data.Position.Speed, 10.0);

    // Sentences without a checksum are accepted from a receiver that never sends any.
    Receiver plain;
    EXPECT_EQ(plain.takeRaw("$GPVTG,90.0,T,,M,19.4,N,36.0,K"), NmeaDecoder::Information);
}

TEST(Nmea, OfSeveralPositionsWithOneTimeTheFirstCounts)
{
    Receiver receiver;
    receiver.take("$GNGGA,123519.00,4807.038,N,01131.000,E,4,18,0.9,545.4,M,46.9,M,,");
    EXPECT_EQ(receiver.take("$GPGGA,123519.00,4807.039,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,"), NmeaDecoder::Nothing);
    EXPECT_EQ(receiver.data.Position.SolutionType, SOLUTION_FIXED);
    EXPECT_EQ(
        receiver.take("$GPGGA,123519.05,4807.039,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,"), NmeaDecoder::NewPosition);
}

TEST(Nmea, EachPositionHasTheDeviationsOfItsOwnEpoch)
{
    // "P2" is a fixed position at second 2, "A2" an autonomous one, "T2" a GST sentence of that second with a vertical
    // deviation of 2 m, "E2" an empty GST sentence. `published` has the second and the vertical deviation of each
    // published position; 0.01 and 4 are estimates.
    const struct {
        const char *name;
        const char *sent;
        const char *published;
    } rows[] = {
        {"GST follows", "P1 T1 P2 T2 P3 T3", "1:1 2:2 3:3"},
        {"GST comes first", "T1 P1 T2 P2 T3 P3", "1:1 2:2 3:3"},
        {"no GST", "P1 P2 P3", "2:0.01 3:0.01"},
        {"one is lost", "P1 T1 P2 T2 P3 P4 T4 P5 T5", "1:1 2:2 4:4 5:5"},
        {"they stop", "P1 T1 P2 T2 P3 P4 P5 P6", "1:1 2:2 5:0.01 6:0.01"},
        {"they expire", "T1 P1 P2 P3 P4", "1:1 2:1 3:1 4:0.01"},
        {"another solution", "T1 P1 A2 P3", "1:1 2:4 3:0.01"},
        {"an empty one", "P1 T1 P2 E2", "1:1 2:0.01"},
        {"rarer than positions", "P1 T1 P2 P3 T3 P4 P5 T5 P6 P7 T7 P8", "1:1 3:3 5:5 6:5 7:7 8:7"},
    };
    for (const auto &row : rows) {
        Receiver receiver{NmeaDecoder(NmeaDecoder::AwaitsFirstGst), {}};
        QStringList published;
        for (const QByteArray &step : QByteArray(row.sent).split(' ')) {
            const QByteArray second = step.mid(1), time = "12000" + second + ".00,";
            const QByteArray gga = "$GNGGA," + time + "4807.038,N,01131.000,E," + (step[0] == 'A' ? "1" : "4")
                + ",08,1.0,545.4,M,46.9,M,,";
            const QByteArray gst = "$GNGST," + time + (step[0] == 'E' ? ",,,,,," : "1,1,1,0,0.5,0.5," + second);
            const G2DataPosition &position = receiver.data.Position;
            if (receiver.take(step[0] == 'P' || step[0] == 'A' ? gga : gst) == NmeaDecoder::NewPosition)
                published += QString("%1:%2").arg(position.Time.time().second()).arg(position.Geodetic.SigmaHeight);
        }
        EXPECT_EQ(published.join(' ').toStdString(), row.published) << row.name;
    }
}

TEST(Nmea, SpeedCourseAndVector)
{
    Receiver receiver;
    receiver.take("$GPRMC,123519,A,4807.038,N,01131.000,E,10.0,084.4,230394,003.1,W");
    EXPECT_NEAR(receiver.data.Position.Speed, 5.144444, 1e-6);
    EXPECT_EQ(receiver.data.Position.Course, 84.4);
    EXPECT_EQ(receiver.take("$PASHR,POS,1"), NmeaDecoder::Nothing);
    receiver.take("$PASHR,VEC,4,12,123519.00,1.5,2.5,3.5,0.1,0.2,0.3,0.4,0.5,0.6,0012");
    EXPECT_EQ(receiver.data.Position.Vector, (std::array<double, 3>{1.5, 2.5, 3.5}));
    // The sentence has standard deviations and correlations, and a covariance is the product of two of the former and
    // one of the latter.
    const std::array<double, 9> covariance{0.01, 0.008, 0.015, 0.008, 0.04, 0.036, 0.015, 0.036, 0.09};
    for (size_t cell = 0; cell < covariance.size(); ++cell)
        EXPECT_NEAR(receiver.data.Position.VectorCovariance[cell], covariance[cell], 1e-12) << cell;
}

TEST(Nmea, TheDateIsRightAroundMidnight)
{
    const auto gga = [](const char *time) {
        return QByteArray("$GPGGA,") + time + ",4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,";
    };
    const auto utc
        = [](int day, int h, int min, int s) { return QDateTime(QDate(2014, 7, day), QTime(h, min, s), Qt::UTC); };
    Receiver receiver;
    receiver.take("$GPZDA,235959.00,4,7,2014,00,00");
    receiver.take(gga("235959.00"));
    EXPECT_EQ(receiver.data.Position.Time, utc(4, 23, 59, 59));
    receiver.take(gga("000000.00")); // before the ZDA sentence of the new day
    EXPECT_EQ(receiver.data.Position.Time, utc(5, 0, 0, 0));
    receiver.take("$GPZDA,000000.00,05,07,2014,00,00");
    receiver.take(gga("000001.00"));
    EXPECT_EQ(receiver.data.Position.Time, utc(5, 0, 0, 1));
}

TEST(Nmea, SatellitesOfAllSystemsAreJoined)
{
    Receiver receiver;
    receiver.take("$GNGGA,123519,4807.038,N,01131.000,E,1,04,0.9,545.4,M,46.9,M,,");
    receiver.take("$GNGSA,A,3,03,07,,,,,,,,,,,1.9,1.0,1.6,1");
    receiver.take("$GNGSA,A,3,67,,,,,,,,,,,,1.9,1.0,1.6,2");
    receiver.take("$GNGSA,A,3,07,,,,,,,,,,,,1.9,1.0,1.6,3");
    receiver.take("$GNGSA,A,3,03,,,,,,,,,,,,1.9,1.0,1.6,5");
    EXPECT_EQ(receiver.take("$GPGSV,2,1,05,03,10,100,40,07,20,200,41,12,30,300,,33,40,010,38"), NmeaDecoder::Nothing);
    EXPECT_EQ(receiver.take("$GPGSV,2,2,05,14,05,020,30"), NmeaDecoder::Information);
    receiver.take("$GLGSV,1,1,02,67,45,090,35,68,50,180,36");
    receiver.take("$GAGSV,1,1,02,07,55,270,37,08,60,300,38");
    receiver.take("$GQGSV,1,1,02,02,65,330,39,03,70,340,39"); // QZSS satellites, not the GPS satellites 2 and 3

    G2DataSatelliteList &satellites = receiver.data.Satellites;
    EXPECT_EQ(satellites.SatellitesUsed, 4); // from the GGA sentence
    EXPECT_EQ(satellites.PDOP, 1.9);
    satellites.SortBySystemAndPrn();
    const struct {
        int system, number, used, elevation;
    } rows[] = {
        {SYSTEM_UNKNOWN, 194, 0, 65},
        {SYSTEM_UNKNOWN, 195, 1, 70},
        {SYSTEM_GPS, 3, 1, 10},
        {SYSTEM_GPS, 7, 1, 20},
        {SYSTEM_GPS, 12, 0, 30},
        {SYSTEM_GPS, 14, 0, 5},
        {SYSTEM_GLONASS, 67, 1, 45},
        {SYSTEM_GLONASS, 68, 0, 50},
        {SYSTEM_GALILEO, 7, 1, 55},
        {SYSTEM_GALILEO, 8, 0, 60},
        {SYSTEM_SBAS, 120, 0, 40},
    };
    ASSERT_EQ(satellites.GetCount(), int(std::size(rows)));
    for (int i = 0; i < satellites.GetCount(); ++i) {
        const G2DataSatellite &satellite = *satellites.GetSatelliteAt(i);
        EXPECT_EQ(satellite.System, rows[i].system) << i;
        EXPECT_EQ(satellite.Number, rows[i].number) << i;
        EXPECT_EQ(satellite.Used, rows[i].used) << i;
        EXPECT_EQ(satellite.Elevation, rows[i].elevation) << i;
    }

    // A new epoch starts a new list; an incomplete series of GSV sentences changes nothing.
    receiver.take("$GNGGA,123520,4807.038,N,01131.000,E,1,04,0.9,545.4,M,46.9,M,,");
    receiver.take("$GNGSA,A,3,12,,,,,,,,,,,,1.9,1.0,1.6,1");
    receiver.take("$GPGSV,3,1,05,03,10,100,40");
    EXPECT_EQ(receiver.take("$GPGSV,3,3,05,14,05,020,30"), NmeaDecoder::Nothing);
    EXPECT_EQ(satellites.GetCount(), int(std::size(rows)));
    EXPECT_EQ(satellites.GetSatelliteAt(2)->Used, 0);
    EXPECT_EQ(satellites.GetSatelliteAt(4)->Used, 1);
}

TEST(Nmea, ASystemThatWasSwitchedOffIsSoonForgotten)
{
    Receiver receiver;
    const auto take = [&](int first, int last, bool hasGlonass) {
        for (int second = first; second < last; ++second) {
            receiver.take(QByteArray("$GNGGA,1235") + QByteArray::number(second) + ",,,,,0,,,,,,,,");
            receiver.take("$GPGSV,1,1,01,03,10,100,40");
            if (hasGlonass)
                receiver.take("$GLGSV,1,1,01,67,45,090,35");
        }
    };
    take(10, 15, true);
    EXPECT_EQ(receiver.data.Satellites.GetCount(), 2);
    take(15, 20, false);
    EXPECT_EQ(receiver.data.Satellites.GetCount(), 2) << "its sentences may have been lost";
    take(20, 59, false);
    EXPECT_EQ(receiver.data.Satellites.GetCount(), 1);
}

TEST(Nmea, SentencesOfSatellitesMayBeCountedThroughAllSystems)
{
    Receiver receiver; // sentences as sent by a Trimble R2
    receiver.take("$GNGSA,A,3,26,9,3,16,7,23,,,,,,,2.9,1.2,2.6");
    receiver.take("$GPGSV,4,1,13,26,33,050,38,9,40,314,43,3,55,188,44,23,68,354,50");
    receiver.take("$GPGSV,4,2,13,16,56,082,48,7,28,256,43");
    receiver.take("$GLGSV,4,3,13,73,52,022,52,74,62,247,50,72,44,331,50,71,78,111,51");
    EXPECT_EQ(receiver.take("$GAGSV,4,4,13,19,82,349,44,1,44,220,44,4,24,314,45"), NmeaDecoder::Information);
    const std::vector<G2DataSatellite> &list = receiver.data.Satellites.List;
    const auto countOf = [&list](int system) { return std::ranges::count(list, system, &G2DataSatellite::System); };
    EXPECT_EQ(countOf(SYSTEM_GPS), 6);
    EXPECT_EQ(countOf(SYSTEM_GLONASS), 4);
    EXPECT_EQ(countOf(SYSTEM_GALILEO), 3);
}
