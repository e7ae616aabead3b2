#pragma once

#include "stationfront.h"
#include <QByteArrayList>
#include <memory>

/// What the fronts of all families but GeoCOM share.
class PlainFront : public StationFront {
public:
    // What the surveyor could change on the instrument's keyboard. A front whose protocol lacks a unit ignores it.
    bool isInFeet = false;
    bool isInGons = false;
    bool hasLongWords = false; // GSI words of sixteen digits in place of eight
    double ownConstant = 0; // metres; fronts that can be told to zero it begin with the last user's
    bool isReflectorless = false;
    int temperature = 20;
    int pressure = 1013;
    bool isKeyPressed = false; // the measuring key; it springs back

    void restart() override { }

protected:
    static constexpr double lastUsersConstant = 0.0175;

    /// What the maker counts its prism constants from, in millimetres.
    virtual double constantOriginMm() const { return 0; }
    /// With the instrument's own constant.
    std::optional<double> metres(const StationWorld &world) const;
    /// In the instrument's unit; 0 when there is no target.
    double distance(const StationWorld &world) const { return metres(world).value_or(0) / (isInFeet ? 0.3048 : 1); }

    static QByteArray print(const char *format, ...) Q_ATTRIBUTE_FORMAT_PRINTF(1, 2);
    /// DDDMMSS, and so many decimals of the seconds.
    static QByteArray dms(double degrees, int decimals = 0);
    /// D.MMSS
    static QByteArray packed(double degrees);
    static double fromDms(const QByteArray &digits);
    static double fromPacked(const QByteArray &text);
    static QByteArray withXor(const QByteArray &text);
    /// The groups of a regular expression that must match the whole text, from 1; empty when it does not.
    static QByteArrayList match(const QByteArray &text, const char *pattern);
};

/// The front for a model of the program's list, by its name; null for GeoCOM models and those that say nothing.
std::unique_ptr<PlainFront> makeFront(const QByteArray &model);

// For makeFront
std::unique_ptr<PlainFront> makeWordFront(const QByteArray &model);
std::unique_ptr<PlainFront> makeListFront(const QByteArray &model);
std::unique_ptr<PlainFront> makeCodeFront(const QByteArray &model);
std::unique_ptr<PlainFront> makeLabelFront(const QByteArray &model);
std::unique_ptr<PlainFront> makeLineFront(const QByteArray &model);
