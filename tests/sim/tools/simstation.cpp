// Simulates a total station, for trying the program without a device. An argument names the model; the default is a
// GeoCOM instrument.
#include "totalstation/geocomfront.h"
#include "totalstation/plainfront.h"
#include "totalstation/simulatedstation.h"
#include <iostream>
#include <sstream>

int main(int count, char **arguments)
{
    const bool isTcp = count > 1 && std::string(arguments[1]) == "--tcp";
    std::unique_ptr<StationFront> front;
    if (count > 1 + isTcp)
        front = makeFront(arguments[1 + isTcp]);
    if (!front)
        front = std::make_unique<GeoComFront>();
    SimulatedStation station(std::move(front), isTcp ? SimulatedStation::Tcp : SimulatedStation::Pty);
    std::cout << station.name().toStdString() << "\n"
              << "prism CIRCLE ZENITH SLOPE [CONSTANT] | toward AZIMUTH ZENITH SLOPE [CONSTANT] | "
              << "wall CIRCLE ZENITH SLOPE | hide | show | tilt CROSS LENGTH" << std::endl;
    for (std::string line; std::getline(std::cin, line);) {
        std::string word;
        double first = 0, second = 90, third = 100, constant = StationWorld::roundPrismMm;
        std::istringstream words(line);
        words >> word >> first >> second >> third;
        if (double given; words >> given)
            constant = given;
        station.change([&](StationWorld &world) {
            if (word == "prism")
                world.sightPrism(first, second, third, constant);
            if (word == "toward") // by azimuth, whatever the program has set the circle to
                world.sightPrism(first - world.circleZero, second, third, constant);
            if (word == "wall")
                world.sightWall(first, second, third);
            if (word == "tilt")
                std::tie(world.crossTilt, world.lengthTilt) = std::pair(first, second);
            for (auto &prism : world.prisms)
                prism.isVisible = word == "show" || (prism.isVisible && word != "hide");
        });
    }
}
