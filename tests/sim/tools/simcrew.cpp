// Simulates a base and a rover that receives its corrections, for trying the program without devices. Prints the port
// of each.
#include "gnss/simulatedreceiver.h"
#include <iostream>
#include <sstream>

namespace {

/// Passes the base's corrections on to the rover. The rover has a fixed solution as soon as the base sends, with the
/// error of the position that the base reports.
void hear(SimulatedReceiver &rover, const ReceiverWorld &base)
{
    rover.with([&](ReceiverWorld &world) {
        world.trueBaseAntenna = base.antenna();
        world.receivedBasePosition = base.broadcast;
        world.onAir = base.broadcast ? base.broadcast->format : WorldFormat::None;
    });
}

} // namespace

int main(int count, char **arguments)
{
    const quint32 model = count > 1 ? quint32(std::stoul(arguments[1], nullptr, 16)) : 0x800004;
    SimulatedReceiver base(model, SimulatedLine::Tcp, 1), rover(model, SimulatedLine::Tcp, 1);
    std::cout << "base " << base.portName().toStdString() << "\nrover " << rover.portName().toStdString() << "\n"
              << "base LATITUDE LONGITUDE HEIGHT POLE | rover LATITUDE LONGITUDE HEIGHT POLE | restart" << std::endl;
    std::atomic<bool> isEnding = false;
    std::thread air([&] {
        for (; !isEnding; std::this_thread::sleep_for(std::chrono::milliseconds(200)))
            hear(rover, base.world());
    });
    for (std::string line; std::getline(std::cin, line);) {
        std::string word;
        WorldPlace mark;
        double pole = 2;
        std::istringstream words(line);
        words >> word;
        if (word == "restart")
            base.restart();
        else if (words >> mark.latitude >> mark.longitude >> mark.height >> pole)
            (word == "base" ? base : rover).with([&](ReceiverWorld &world) {
                world.mark = mark;
                world.poleHeight = pole;
            });
        const std::optional<Broadcast> sent = base.world().broadcast;
        std::cout.precision(12);
        if (sent)
            std::cout << "the base sends " << sent->antenna.latitude << " " << sent->antenna.longitude << " "
                      << sent->antenna.height << ", " << sent->antenna.metresTo(base.world().antenna()) << " m off\n";
        std::cout << (sent ? "" : "the base is silent\n") << std::flush;
    }
    isEnding = true;
    air.join();
}
