// A simulated GeoCOM total station, for trying the program without a device.
#include "totalstation/geocomfront.h"
#include "totalstation/simulatedstation.h"
#include <iostream>
#include <sstream>

int main(int count, char **arguments)
{
    const bool isTcp = count > 1 && std::string(arguments[1]) == "--tcp";
    SimulatedStation station(std::make_unique<GeoComFront>(), isTcp ? SimulatedStation::Tcp : SimulatedStation::Pty);
    std::cout << station.name().toStdString() << "\n"
              << "prism CIRCLE ZENITH SLOPE | wall CIRCLE ZENITH SLOPE | hide | show | tilt CROSS LENGTH" << std::endl;
    for (std::string line; std::getline(std::cin, line);) {
        std::string word;
        double first = 0, second = 90, third = 100;
        std::istringstream(line) >> word >> first >> second >> third;
        station.change([&](StationWorld &world) {
            if (word == "prism")
                world.sightPrism(first, second, third);
            if (word == "wall")
                world.sightWall(first, second, third);
            if (word == "tilt")
                std::tie(world.crossTilt, world.lengthTilt) = std::pair(first, second);
            for (auto &prism : world.prisms)
                prism.isVisible = word == "show" || (prism.isVisible && word != "hide");
        });
    }
}
