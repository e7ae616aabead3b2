#include "field.h"

#include "totalstation/geocomfront.h"

#include <QCoreApplication>
#include <QProcess>

#include <csignal>
#include <sys/prctl.h>

namespace week {

namespace {

constexpr quint32 aps3 = 0x10002;
constexpr Broadcast base{WorldFormat::Rtcm3, {51.1, -115.4, 1400}, 17};

void cast(ScriptedCaster::Caller &caller)
{
    const QByteArray request = caller.readUntil();
    if (request.startsWith("GET / ")) {
        caller.send("SOURCETABLE 200 OK\r\n\r\n"
                    "STR;HILL;Hill;RTCM 3.2;1005(1);2;GPS;AB;CAN;51.1;-115.4;0;0;;;B;N\r\nENDSOURCETABLE\r\n");
    } else if (request.startsWith("GET /HILL ") && request.contains(QByteArray("anna:sesame").toBase64())) {
        for (caller.send("ICY 200 OK\r\n"); caller.send(stationMessage(base)) && caller.stay(50);) {
        }
    } else {
        caller.send("HTTP/1.0 401 Unauthorized\r\n\r\n");
    }
}

std::unique_ptr<StationFront> robot()
{
    GeoComFront::Build build;
    build.isRobot = true;
    return std::make_unique<GeoComFront>(build);
}

} // namespace

Field::Field(const Site &site)
    : m_site(site),
      m_receiver(aps3, SimulatedLine::Tcp, 25),
      m_caster(cast),
      m_station(robot())
{
    m_receiver.with([](ReceiverWorld &world) {
        world.poleHeight = roverPoleMetres;
        world.trueBaseAntenna = base.antenna;
    });
}

Field::End Field::runShift(const QString &name)
{
    // The fix must come from the corrections of this shift, and must not be lost on a busy machine.
    m_receiver.with([](ReceiverWorld &world) {
        world.forgetCorrections();
        world.correctionsLastMs = 600'000;
    });
    const Orders orders{name, m_site.trial, m_site.home, m_receiver.portName(), m_receiver.dataPortName(),
        QString::number(m_caster.port()), m_station.name()};
    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    // If a sanitizer finds something during the shift, the test must fail and not only print it.
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("UBSAN_OPTIONS", "halt_on_error=1:" + environment.value("UBSAN_OPTIONS"));
    program.setProcessEnvironment(environment);
    program.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    program.start(QCoreApplication::applicationFilePath(), orders.arguments());
    while (program.canReadLine() || program.waitForReadyRead(-1)) {
        if (!program.canReadLine())
            continue;
        const QByteArray line = program.readLine();
        if (!line.startsWith("@ ")) {
            std::cout << line.toStdString() << std::flush;
            continue;
        }
        const QStringList words = QString::fromUtf8(line).trimmed().split(' ');
        if (Request(words[1].toInt()) == Request::Kill) {
            program.kill();
            program.waitForFinished(-1);
            return Killed;
        }
        serve(Request(words[1].toInt()), words.mid(2));
        program.write("\n");
    }
    program.waitForFinished(-1);
    return program.exitStatus() == QProcess::NormalExit && program.exitCode() == 0 ? WentHome : Failed;
}

void Field::serve(Request request, const QStringList &words)
{
    const Spot spot{words[0].toDouble(), words[1].toDouble(), words[2].toDouble()};
    const StationWorld::Place place{spot.east, spot.north, spot.up};
    const double number = words[3].toDouble();
    if (request == Request::CarryRover) {
        m_receiver.with([&](ReceiverWorld &world) { world.mark = m_site.onEarth(spot); });
    } else if (request == Request::PlaceTripod) {
        m_station.change([&](StationWorld &world) {
            world.mark = place;
            world.height = number;
            world.circleZero = std::fmod(world.circleZero + 77, 360);
        });
    } else if (request == Request::AimAtPrism) {
        m_station.change([&](StationWorld &world) {
            world.prisms = {{place}};
            world.aimAt(place, int(number));
        });
    } else {
        m_notes[words[4]] = {spot, words.value(5)};
    }
}

} // namespace week
