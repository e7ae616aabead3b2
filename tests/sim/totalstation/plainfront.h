#pragma once

#include "stationfront.h"
#include <QByteArrayList>
#include <memory>

/// The base class of the fronts of all families except GeoCOM.
class PlainFront : public StationFront {
public:
    // Settings that the surveyor could change on the instrument's keyboard. A front whose protocol lacks a unit ignores
    // it.
    bool isInFeet = false;
    bool isInGons = false;
    bool hasLongWords = false; // GSI words have sixteen digits instead of eight
    double ownConstant = 0; // metres; a front that can be told to set it to zero begins with that of the last user
    bool isReflectorless = false;
    int temperature = 20;
    int pressure = 1013;
    bool isKeyPressed = false; // the measuring key, which is released after the measurement

    void restart() override { }

protected:
    static constexpr double lastUsersConstant = 0.0175;

    /// Returns the prism constant, in millimetres, to which those of the manufacturer are relative.
    virtual double constantOriginMm() const { return 0; }
    /// Returns the measured distance in metres, including the instrument's own constant, or nullopt if there is no
    /// target.
    std::optional<double> metres(const StationWorld &world) const;
    /// Returns the measured distance in the instrument's unit, or 0 if there is no target.
    double distance(const StationWorld &world) const { return metres(world).value_or(0) / (isInFeet ? 0.3048 : 1); }

    static QByteArray print(const char *format, ...) Q_ATTRIBUTE_FORMAT_PRINTF(1, 2);
    /// Formats an angle as DDDMMSS, followed by `decimals` decimals of the seconds.
    static QByteArray dms(double degrees, int decimals = 0);
    /// Formats an angle as D.MMSS.
    static QByteArray packed(double degrees);
    static double fromDms(const QByteArray &digits);
    static double fromPacked(const QByteArray &text);
    static QByteArray withXor(const QByteArray &text);
    /// Returns the text and the groups of a regular expression, from index 1 on. The list is empty if the expression
    /// does not match the whole text.
    static QByteArrayList match(const QByteArray &text, const char *pattern);
};

/// Returns the front for a model, by its name in the program's list. Returns nullptr for GeoCOM models and for those
/// that send nothing.
std::unique_ptr<PlainFront> makeFront(const QByteArray &model);

// Used by makeFront().
std::unique_ptr<PlainFront> makeWordFront(const QByteArray &model);
std::unique_ptr<PlainFront> makeListFront(const QByteArray &model);
std::unique_ptr<PlainFront> makeCodeFront(const QByteArray &model);
std::unique_ptr<PlainFront> makeLabelFront(const QByteArray &model);
std::unique_ptr<PlainFront> makeLineFront(const QByteArray &model);
