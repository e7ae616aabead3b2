// Fuzzes the framing, the playback and the NMEA decoder.
#include "gnss/drivers/messagehelpers.h"
#include "gnss/drivers/nmea/nmeadecoder.h"
#include "link/epochreader.h"
#include "link/framing.h"
#include <cstdlib>

namespace {

void require(bool isTrue)
{
    if (!isTrue)
        std::abort();
}

void checkState(const G2Data &data)
{
    const G2DataPosition &position = data.Position;
    require(std::abs(position.Geodetic.Latitude) <= 90 && std::abs(position.Geodetic.Longitude) <= 180);
    require(std::isfinite(position.Geodetic.Height) && std::isfinite(position.Geodetic.SigmaLatitude));
    require(position.SolutionType > 0 && (position.SolutionType & (position.SolutionType - 1)) == 0);
    require(position.Time.isValid());
}

/// Returns the sentence with a correct checksum, which random bytes hardly ever have.
QByteArray checked(const QByteArray &message)
{
    QByteArray sentence = message.left(message.lastIndexOf('*'));
    if (!sentence.startsWith('$'))
        sentence.prepend('$');
    AppendNmeaChecksum(sentence);
    return sentence;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char *input, size_t size)
{
    if (size < 2)
        return 0;
    const QByteArrayView bytes(input + 2, qsizetype(size - 2));
    Framer framer;
    framer.setMode(input[0] % 4 ? FRAMING_TEXT_LINE : 1 << (input[0] / 4 % 16));
    const int atOnce = 1 + input[1] * 7; // bytes per read; never more than a message can hold

    QByteArray slowly; // collects the same messages byte by byte, for comparison
    const bool isLine = framer.mode() == FRAMING_TEXT_LINE;
    NmeaDecoder strict, checkedOnly;
    G2Data data, checkedData;
    EpochReader epochs;
    const NmeaDecoder::PositionContext circumstances{2.0, QDate(2026, 1, 1)};
    for (qsizetype at = 0; at < bytes.size(); at += atOnce) {
        const QByteArrayView part = bytes.sliced(at, std::min<qsizetype>(atOnce, bytes.size() - at));
        std::vector<QByteArray> expected;
        if (slowly.size() >= longestFrame - 1)
            slowly.clear();
        for (qsizetype i = 0; isLine && i < part.size(); ++i) {
            if (!FrameByte(FRAMING_TEXT_LINE, "\r", part[i], slowly))
                continue;
            if (!slowly.isEmpty())
                expected.push_back(slowly.size() > longestFrame ? QByteArray() : slowly);
            slowly.clear();
        }
        size_t count = 0;
        for (const Framer::Message &message : framer.feed(part)) {
            require(!isLine || (count < expected.size() && expected[count] == message.bytes));
            ++count;
            require(message.tooLong != (!message.bytes.isEmpty() && message.bytes.size() <= longestFrame));
            strict.Decode(message.bytes, circumstances, data);
            checkedOnly.Decode(checked(message.bytes), circumstances, checkedData);
            epochs.addLine(message.bytes);
            ValidateMessageChecksum(message.bytes);
            MessageBytes binary(message.bytes, input[0] & 1);
            binary.GetString(binary.GetInt32(0), binary.GetInt32(4));
        }
        require(!isLine || count == expected.size());
    }
    checkState(data);
    checkState(checkedData);
    return 0;
}
