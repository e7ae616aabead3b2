#pragma once

#include "gnss/drivers/g2base.h"
#include <cstdlib>

/// Feeds bytes to a driver's framing and parser, and aborts if it publishes an impossible position. The first byte
/// chooses the command whose reply is awaited. `fixChecksum` returns the message with a correct checksum, which random
/// bytes hardly ever have.
template <class Driver> class DriverFuzzer : public Driver, private G2DriverHost {
public:
    DriverFuzzer() : Driver(G2Setup()) { this->SetHost(this); }

    void run(QByteArrayView input, int framing, const QByteArrayList &commands, QByteArray (*fixChecksum)(QByteArray))
    {
        if (input.isEmpty())
            return;
        this->LastCommand = commands[quint8(input[0]) % commands.size()];
        Framer framer;
        framer.setMode(framing);
        for (const Framer::Message &message : framer.feed(input.sliced(1))) {
            this->ParseMessage(message.bytes);
            this->ParseMessage(fixChecksum(message.bytes));
        }
    }

private:
    void published(const G2Data &data, bool) override
    {
        const G2DataPosGeod &place = data.Position.Geodetic;
        if (!(std::abs(place.Latitude) <= 90 && std::abs(place.Longitude) <= 180 && data.Position.Time.isValid()
                && std::isfinite(place.Height + place.SigmaLatitude + data.Satellites.VDOP)))
            std::abort();
    }
    void stateChanged(const G2DriverState &) override { }
    void progressed(const QString &) override { }
    void failed(const QString &) override { }
    void noted(const QString &) override { }
    void reported(const G2Report &) override { }
    bool isCancelled() override { return false; }
};
