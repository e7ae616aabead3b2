// Parses replies and their values.
#include "gnss/drivers/greis/greismessages.h"

#include "gnss/drivers/radio/radiotypes.h"
#include <QRegularExpression>
#include <cmath>

namespace greis {
namespace {

constexpr int headerSize = 5; // two letters and the length
constexpr int longestReply = 1 << 20;

constexpr UhfProtocol uhfProtocols[] = {{1, "simrx", "sim", true}, {2, "simtx", "sim", true}, {7, "trmrx", "trm", true},
    {8, "trmtx", "trm", true}, {12, "tmorx", "tmo", true}, {13, "tmotx", "tmo", true}, {14, "stlrx", "stl", false},
    {15, "stltx", "stl", false}};

QByteArray withoutBraces(const QByteArray &text)
{
    return text.startsWith('{') && text.endsWith('}') ? text.mid(1, text.size() - 2) : text;
}

/// Removes the tag from the text and returns it.
QByteArray takeTag(QByteArray &text)
{
    text = text.trimmed();
    const QByteArray tag = text.startsWith('%') ? text.left(text.indexOf('%', 1) + 1) : QByteArray();
    text = text.mid(tag.size()).trimmed();
    return tag;
}

/// Returns the names and values of a list, which may have more entries than MessageFields stores.
QByteArrayList itemsOf(const QByteArray &list)
{
    QByteArrayList items;
    int depth = 0;
    bool isQuoted = false;
    qsizetype start = 0;
    for (qsizetype i = 0; i <= list.size(); ++i) {
        const char c = i < list.size() ? list[i] : ',';
        isQuoted ^= c == '"';
        depth += isQuoted ? 0 : (c == '{') - (c == '}');
        if (depth == 0 && !isQuoted && (c == ',' || c == '='))
            items << withoutBraces(list.mid(start, i - start).trimmed()), start = i + 1;
    }
    return items;
}

QByteArray valueOf(const QByteArray &list, const QByteArray &name)
{
    const QByteArrayList items = itemsOf(list);
    const qsizetype at = items.indexOf(name);
    return at < 0 ? QByteArray() : items.value(at + 1);
}

void takeText(const QByteArray &value, QString &text)
{
    if (!value.isEmpty())
        text = QString::fromLatin1(value).remove(u'"');
}

void takeVolts(const QByteArray &value, QString &text)
{
    if (const auto volts = toNumber(value))
        text = QString::asprintf("%.1fV", *volts);
}

int wholeUnits(const QByteArray &bytes, int unit)
{
    return int(std::min<quint64>(bytes.toULongLong() / unit, INT_MAX));
}

QDateTime dateOf(const QByteArray &text)
{
    static const QRegularExpression date(QStringLiteral(R"((\d+)Y(\d+)M(\d+)D(\d+)h(\d+)m(\d+)s)"));
    const QRegularExpressionMatch match = date.match(QString::fromLatin1(text));
    const auto number = [&](int group) { return match.captured(group).left(4).toInt(); };
    const QDateTime time({number(1), number(2), number(3)}, {number(4), number(5), number(6)}, Qt::UTC);
    return time.isValid() ? time : gpsTimeOrigin;
}

} // namespace

std::optional<Reply> ReplyLines::add(const QByteArray &line)
{
    const bool isError = line.startsWith("ER");
    QByteArray text = line.mid(headerSize);
    if (isError || PendingReply.size() > longestReply)
        PendingReply.clear();
    if (!PendingReply.isEmpty())
        takeTag(text);
    PendingReply += text;
    if (!isError && (text.endsWith(',') || text.endsWith('{')))
        return std::nullopt;

    text = std::exchange(PendingReply, {}).replace("}{", "},{");
    const QByteArray tag = takeTag(text);
    const qsizetype equals = text.indexOf('=');
    if (equals < 0)
        return Reply{isError, tag, text, {}};
    return Reply{isError, tag, text.left(equals).trimmed(), withoutBraces(text.mid(equals + 1).trimmed())};
}

void readPower(const QByteArray &value, G2DataHardware &hardware)
{
    takeVolts(valueOf(value, "ext"), hardware.PowerTexts[2]);
    for (const QByteArray &batteries : {value, valueOf(value, "bat")}) {
        takeVolts(valueOf(batteries, "a"), hardware.PowerTexts[0]);
        takeVolts(valueOf(batteries, "b"), hardware.PowerTexts[1]);
    }
}

void readIdentity(const QByteArray &value, G2DataHardware &hardware)
{
    const QByteArrayList items = itemsOf(value);
    for (qsizetype i = 0; i + 1 < items.size(); ++i)
        if (items[i] == "id" || items[i] == "sn")
            takeText(items[i + 1], hardware.IdentTexts[0]);
    takeText(valueOf(value, "model"), hardware.IdentTexts[1]);
    takeText(valueOf(valueOf(value, "ver"), "main"), hardware.IdentTexts[2]);
}

bool hasGlonass(const QByteArray &options) { return valueOf(valueOf(options, "_GLO"), "cur").toInt() > 0; }

G2DataPosGeod readPlace(const QByteArray &value)
{
    const MessageFields items(value);
    const auto latitude = ParseGreisAngle(items.GetField(2)), longitude = ParseGreisAngle(items.GetField(3));
    if (items.GetField(1) != "W84" || !latitude || !longitude || !items.GetFieldDouble(4))
        return {};
    return {*latitude, *longitude, *items.GetFieldDouble(4)};
}

void readMemory(const QByteArray &value, G2DataFileList &files)
{
    if (const QByteArray total = valueOf(value, "size"); total.toULongLong())
        files.MemoryTotal = wholeUnits(total, 1024);
    if (const QByteArray left = valueOf(value, "free"); !left.isEmpty())
        files.MemoryFree = wholeUnits(left, 1024);
}

void readFiles(const QByteArray &value, G2DataFileList &files)
{
    files.RemoveAllFiles();
    const QByteArrayList items = itemsOf(value);
    for (qsizetype i = 0; i + 1 < items.size(); i += 2) {
        const QByteArrayList details = itemsOf(items[i + 1]);
        files.AddFile(
            {QString::fromLatin1(items[i]).remove(u'"'), dateOf(details.value(1)), wholeUnits(details.value(0), 1000)});
    }
}

const UhfProtocol *findUhfProtocol(int id)
{
    const UhfProtocol *found = std::ranges::find(uhfProtocols, id, &UhfProtocol::id);
    return found == std::end(uhfProtocols) ? nullptr : found;
}

void readUhfSetting(const Reply &reply, G2DataRadioConfig &radio)
{
    if (reply.path.endsWith("/freq")) {
        radio.Frequency = toNumber(reply.value).value_or(0);
    } else if (reply.path.endsWith("/pwr")) {
        radio.Power = int(std::pow(10, std::clamp(reply.value.toInt(), 0, 60) / 10.0) + 1e-6);
        radio.MinimumPower = 100;
        radio.MaximumPower = 1000;
        radio.Powers = radiolists::powersBetween(radio.MinimumPower, radio.MaximumPower);
        radio.Powers.Set(radio.Power, QStringLiteral("%1 mW").arg(radio.Power));
    } else if (reply.path.endsWith("/prot")) {
        radio.RemoveAllProtocols();
        for (const UhfProtocol &protocol : uhfProtocols)
            if (const bool isCurrent = reply.value == protocol.name; isCurrent || protocol.isSettable)
                radio.AddProtocol(protocol.id, QString::fromLatin1(protocol.name), isCurrent);
    } else if (reply.path.endsWith("/scr")) {
        radio.Scrambling = reply.value.toInt();
    } else if (reply.path.endsWith("/space")) {
        radio.Bandwidths = radiolists::pacificCrestBandwidths();
        radio.Bandwidths.Set(reply.value.toInt());
    }
}

int uhfDbm(int milliwatts) { return std::clamp(wholeDbm(milliwatts), 15, 30); }

} // namespace greis
