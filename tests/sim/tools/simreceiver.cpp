// Simulates a GNSS receiver. See README.md.
#include "simulatedport.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QFile>
#include <cstdio>
#include <iostream>
#include <unistd.h>

namespace {

constexpr const char *commands = R"(Commands while it runs:
  silent, stalled, damaged, cut, noisy   switch a fault on, or off again
  vanish, return                pull the cable and put it back
  quality N                     solution as in GGA: 0 none, 1 autonomous, 2 DGPS, 4 fixed, 5 float
  jump LAT LON [HEIGHT]         be somewhere else
  quit)";

void offer(const QString &device, const QString &link)
{
    std::cout << "sending at " << qPrintable(device) << std::endl;
    if (link.isEmpty())
        return;
    QFile::remove(link);
    if (symlink(qPrintable(device), qPrintable(link)) == 0)
        std::cout << "which is also " << qPrintable(link) << std::endl;
}

} // namespace

int main(int argc, char **argv)
{
    QCoreApplication app(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription(QStringLiteral("Sends NMEA sentences as a GNSS receiver would.\n") + commands);
    parser.addHelpOption();
    parser.addOptions({{"pty", "Virtual serial port with a link at this path.", "path"},
        {"tcp", "Serve on this port of the local machine.", "port"},
        {"write", "Write into a file, without waiting.", "file"}, {"epochs", "How many to write.", "number", "300"},
        {"rate", "Epochs a second.", "number", "1"}, {"track", "stand, walk or circle.", "kind", "stand"},
        {"place", "Where: latitude,longitude,height.", "place", "51.0890,-115.3590,1310"},
        {"sigma", "Noise in metres: north,east,up.", "metres", "0.008,0.006,0.015"},
        {"quality", "Solution as in GGA.", "number", "4"}, {"seed", "Of the noise.", "number", "1"},
        {"start", "Time of the first epoch; now, when not written to a file.", "iso"}});
    parser.process(app);

    NmeaSource::Settings settings;
    const QStringList place = parser.value("place").split(u','), sigma = parser.value("sigma").split(u',');
    const QString track = parser.value("track");
    if (place.size() != 3 || sigma.size() != 3)
        parser.showHelp(1);
    settings.latitude = place[0].toDouble();
    settings.longitude = place[1].toDouble();
    settings.height = place[2].toDouble();
    settings.sigmaNorth = sigma[0].toDouble();
    settings.sigmaEast = sigma[1].toDouble();
    settings.sigmaUp = sigma[2].toDouble();
    settings.rate = std::max(1, parser.value("rate").toInt());
    settings.quality = parser.value("quality").toInt();
    settings.seed = parser.value("seed").toUInt();
    settings.track = track == "walk" ? NmeaSource::Walking
        : track == "circle"          ? NmeaSource::Circling
                                     : NmeaSource::Standing;
    if (parser.isSet("start"))
        settings.start = QDateTime::fromString(parser.value("start"), Qt::ISODate).toUTC();
    else if (!parser.isSet("write"))
        settings.start = QDateTime::currentDateTimeUtc();

    if (parser.isSet("write")) {
        NmeaSource source(settings);
        QFile file(parser.value("write"));
        if (!file.open(QIODevice::WriteOnly))
            qFatal("%s cannot be written", qPrintable(file.fileName()));
        for (int epoch = parser.value("epochs").toInt(); epoch > 0; --epoch)
            file.write(source.next().sentences);
        return 0;
    }

    std::mutex mutex;
    NmeaSource source(settings);
    const auto next = [&] {
        const std::lock_guard lock(mutex);
        return source.next().sentences;
    };
    SimulatedPort port(parser.isSet("tcp") ? SimulatedPort::Tcp : SimulatedPort::Pty, next, settings.rate,
        parser.value("tcp").toInt());
    offer(port.name(), parser.value("pty"));

    bool silent = false, stalled = false, damaged = false, cut = false, noisy = false;
    for (std::string line; std::getline(std::cin, line) && line != "quit";) {
        const QStringList words = QString::fromStdString(line).split(u' ', Qt::SkipEmptyParts);
        const QString command = words.value(0);
        if (command == "silent")
            port.setSilent(silent = !silent);
        else if (command == "stalled")
            port.setStalled(stalled = !stalled);
        else if (command == "damaged")
            port.setDamaged(damaged = !damaged);
        else if (command == "cut")
            port.setCut(cut = !cut);
        else if (command == "noisy")
            port.setNoisy(noisy = !noisy);
        else if (command == "vanish")
            port.vanish();
        else if (command == "return") {
            port.reconnect();
            offer(port.name(), parser.value("pty"));
        } else if (command == "quality" && words.size() == 2) {
            const std::lock_guard lock(mutex);
            source.setQuality(words[1].toInt());
        } else if (command == "jump" && (words.size() == 3 || words.size() == 4)) {
            const std::lock_guard lock(mutex);
            source.moveTo(words[1].toDouble(), words[2].toDouble());
            if (words.size() == 4)
                source.setHeight(words[3].toDouble());
        } else if (!command.isEmpty())
            std::cout << commands << std::endl;
    }
    // In the background there is no input, but the receiver continues to send.
    while (std::cin.eof() && !isatty(STDIN_FILENO))
        pause();
}
