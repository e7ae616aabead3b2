#include "simulatedradios.h"

#include <QtEndian>
#include <algorithm>
#include <cmath>

namespace {

int hertzOf(int channel) { return 410'000'000 + (channel - 1) * 6250; }
QByteArray line(const QByteArray &text) { return text + "\r\n"; }
QByteArray megahertz(int hertz) { return QByteArray::number(hertz / 1e6, 'f', 5); }

template <class Number> QByteArray highByteFirst(Number number)
{
    QByteArray bytes(sizeof number, 0);
    qToBigEndian(number, bytes.data());
    return bytes;
}

} // namespace

SimulatedRadio::SimulatedRadio(Make make)
    : settings{{"chan", 3}, {"prot", 1}, {"pwrw", 500}, {"scram", 1}, {"fec", 1}, {"space", 1}, {"mod", 0},
        {"squelch", 2}, {"repeater", 0}, {"rate", 3}, {"width", 1250}, {"hertz", 438'106'250}},
      stored(settings),
      m_make(make)
{
}

QByteArray SimulatedRadio::take(const QByteArray &bytes)
{
    m_input += bytes;
    QByteArray answers;
    for (QByteArray command; !(command = nextCommand()).isEmpty();)
        answers += answer(command);
    return answers;
}

QByteArray SimulatedRadio::nextCommand()
{
    qsizetype length = m_input.indexOf('\n') + 1;
    if (m_input.startsWith("+++"))
        length = m_make == PacificCrestDirect ? 4 : 3;
    else if (m_input.startsWith('\1') && m_input.size() > 1)
        length = m_input[1] == 0x70 ? 5 : QByteArray::fromHex("0305070B1D293858").contains(m_input[1]) ? 4 : 3;
    else if (m_input.startsWith("\x55\xAA") && m_input.size() > 2)
        length = m_input[2] + 4;
    else if (m_input.startsWith('^') && m_input.size() > 3)
        length = m_input[3] + 5;
    if (length > m_input.size())
        return {};
    const QByteArray command = m_input.left(length);
    m_input.remove(0, length);
    return command;
}

QByteArray SimulatedRadio::answer(const QByteArray &command)
{
    isInCommandMode |= command.startsWith("+++");
    switch (m_make) {
    case Soh:
    case Adl:
        return isInCommandMode && command.startsWith('\1') ? answerSoh(command) : QByteArray();
    case Satel:
        return answerSatel(command.trimmed());
    case SatelInReceiver: { // the receiver splits the radio's text in two
        const QByteArray text = answerSatel(command.split('"').value(1));
        const auto log = [](const QByteArray &part) { return line("#PASSCOM2A,COM1,0;9," + part + "*0badc0de"); };
        return log(text.left(1)) + log(text.mid(1) + "\\x0d");
    }
    case EightChannels:
    case FrequencyPackets:
        return answerPacket(command);
    case Hopping:
        isInCommandMode &= !command.startsWith("ato");
        if (command.startsWith("%%set,modem/fh/base,"))
            settings["chan"] = command.split(',').last().trimmed().toInt();
        return line("OK");
    default:
        return isInCommandMode ? answerLink(command.trimmed()) : QByteArray();
    }
}

QByteArray SimulatedRadio::answerSoh(const QByteArray &command)
{
    if ((std::accumulate(command.begin() + 1, command.end(), 0) & 0xFF) != 0xFF)
        return {};
    const int code = command[1];
    const QByteArray head = QByteArray(1, 1) + char(code + 0x80);
    if (isRefused(command))
        return head + '\1';
    // The code after that of a setter reads the same setting.
    const QMap<int, QByteArray> setters{
        {0x03, "chan"}, {0x05, "rate"}, {0x07, "prot"}, {0x0B, "scram"}, {0x29, "squelch"}, {0x58, "repeater"}};
    if (setters.contains(code - 1) || code == 0x36)
        return head + char(settings[setters.value(code - 1, "space")]);
    if (setters.contains(code) || code == 0x70)
        settings[setters.value(code, "space")] = command[command.size() - 2];
    if (code == 0x34)
        return head + char(9);
    if (code == 0x33)
        return head + QByteArray::fromHex("0004000200FF");
    if (code == 0x38)
        return command[2] <= 5 ? head + '\0' + highByteFirst(hertzOf(command[2])) : head + '\1';
    if (code == 0x1E)
        stored = settings;
    if (code == 0x1D || (code == 0x07 && m_make == Soh))
        isInCommandMode = false;
    return head + '\0';
}

QByteArray SimulatedRadio::answerSatel(const QByteArray &command)
{
    const QMap<QByteArray, QByteArray> answers{{"SL%D?", "M3-TR1"}, {"SL%V?", "V06.16"},
        {"SL&F?", "TX " + megahertz(settings["hertz"]) + " MHz"},
        {"SL@P?", QByteArray::number(settings["pwrw"]) + " mW"},
        {"SL&W?", QByteArray::number(settings["width"] / 100.0) + " kHz"},
        {"SL@S?", QByteArray::number(settings["prot"])}};
    if (answers.contains(command))
        return answers[command];
    const QMap<QByteArray, QByteArray> setters{
        {"SL&F=", "hertz"}, {"SL@P=", "pwrw"}, {"SL&W=", "width"}, {"SL@S=", "prot"}};
    const QByteArray name = setters.value(command.left(5));
    const double value = command.mid(5).toDouble();
    if (isRefused(command) || (name.isEmpty() && command != "SL**>")
        || (name == "hertz" && (value < 403 || value > 473)))
        return "ERROR";
    if (name.isEmpty())
        stored = settings;
    else
        settings[name] = int(std::lround(name == "hertz" ? value * 1e6 : value));
    return "OK";
}

QByteArray SimulatedRadio::answerLink(const QByteArray &command)
{
    const QByteArray done = line("@00");
    const QByteArrayList words = command.split(' ');
    if (isRefused(command))
        return line("@03");
    if (command == "datamode" || command.isEmpty()) {
        isInCommandMode &= command.isEmpty();
        return {};
    }
    if (command == "save")
        stored = settings;
    if (command.startsWith("+++") || command == "save")
        return done;
    if (command == "map" && m_make == PacificCrest)
        return line("C2 F410.00625 W12 T1") + line("C3 F410.01250 W12 T1") + line("C5 F410.02500 W12 T1") + done;
    if (command == "link map")
        return line("2,0,0") + line("3,0,0") + line("5,0,0") + done;
    if (command == "link /?")
        return line("MOD : 0 - GMSK") + line("PROT : 1 - Simplex Rx") + line("12 - Transparent Rx")
            + line("SCRAM : 0 - Off") + line("77 - On") + done;
    const QMap<QByteArray, QByteArray> states{
        {"state temp", "31 C"}, {"info sw", "3.10"}, {"state freq", megahertz(hertzOf(settings["chan"]))}};
    if (states.contains(command))
        return line(states[command]) + done;
    if (words[0] != "link" || !settings.contains(words.value(1)))
        return line("@01");
    return words.size() == 2 ? line(QByteArray::number(settings[words[1]])) + done
                             : setLink(words[1], words[2].toInt());
}

QByteArray SimulatedRadio::setLink(const QByteArray &name, int value)
{
    const int allowed = name == "pwrw" ? std::clamp(value, 100, 2000)
        : name == "chan"               ? std::clamp(value, 1, 5)
                                       : value;
    if (allowed != value && m_make != PacificCrestDirect)
        return line("@02");
    settings[name] = allowed;
    return line("@00");
}

QByteArray SimulatedRadio::answerPacket(const QByteArray &command)
{
    if (m_make == EightChannels) {
        if (char(std::accumulate(command.begin() + 2, command.end() - 1, 0)) != command.back())
            return {};
        if (command[3] == 0x24)
            return QByteArray::fromHex("55AB0324") + char(settings["chan"]) + '\0' + char(0x27 + settings["chan"]);
        settings["chan"] = command[4];
        stored = settings;
        return QByteArray::fromHex("55AB02200022");
    }
    QByteArray data("\1\1");
    if (command[1] == 66) {
        data = QByteArray(1, 32) + char('0' + settings["prot"]) + highByteFirst(float(settings["hertz"] / 1e6));
    } else {
        settings["prot"] = command[4];
        settings["hertz"] = int(std::lround(qFromBigEndian<float>(command.data() + 5) * 160.0)) * 6250;
        stored = settings;
    }
    const QByteArray packet = command.left(3) + char(data.size()) + data;
    return packet + std::accumulate(packet.begin(), packet.end(), char(0), std::bit_xor<char>());
}
