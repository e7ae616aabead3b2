#pragma once

#include <QtGlobal>

namespace t2 {

/// Identifies an instrument model. The upper 16 bits are the make; in the lower 16 each model of a make has a bit of
/// its own. Settings files store these numbers.
using ModelId = quint32;

/// The models that the code refers to. modelTable() has more.
namespace model {

inline constexpr ModelId None = 0;
inline constexpr ModelId Manual = 0x1;
inline constexpr ModelId TpsRobot = 0x10001;
inline constexpr ModelId FlexLine = 0x10008;
inline constexpr ModelId IconRobot = 0x10010;
inline constexpr ModelId IconBuilder = 0x10020;
inline constexpr ModelId Nova = 0x10040;
inline constexpr ModelId Robotic = 0x20001;
inline constexpr ModelId ApL1a = 0x20008;
inline constexpr ModelId Srx = 0x40001;
inline constexpr ModelId Robot5600 = 0x80001;
inline constexpr ModelId TpsGsi = 0x10002;
inline constexpr ModelId WildGsi = 0x10004;
inline constexpr ModelId NonRoboticDelay = 0x20004;
inline constexpr ModelId R300 = 0x8000001;
inline constexpr ModelId Rts350 = 0x4000008;
inline constexpr ModelId Zoom20 = 0x10000001;
inline constexpr ModelId Zoom80 = 0x10000002;
inline constexpr ModelId Disto2D = 0x20000002;
// Models without a record in modelTable(), which cannot be connected. Old settings files may still name them.
inline constexpr ModelId SrxSecond = 0x40020;
inline constexpr ModelId BasicW800 = 0x100002;
inline constexpr ModelId Disto3D = 0x20000001;

} // namespace model

constexpr ModelId makeOf(ModelId id) { return id & 0xFFFF0000; }

/// The makes that use GeoCOM. They have built-in targets of their own, and their instruments apply the prism constant
/// themselves.
enum class GeoComFamily { None = 0, Leica = 1, GeoMax = 2 };

constexpr GeoComFamily GetGeoComFamily(ModelId id)
{
    using namespace model;
    if (id == TpsRobot || id == FlexLine || id == IconRobot || id == IconBuilder || id == Nova)
        return GeoComFamily::Leica;
    return id == Zoom20 || id == Zoom80 ? GeoComFamily::GeoMax : GeoComFamily::None;
}

constexpr bool isGeoCom(ModelId id) { return GetGeoComFamily(id) != GeoComFamily::None; }

/// Returns the make whose round prism is the zero of the model's prism constants; None if the constants are absolute.
constexpr GeoComFamily roundPrismOf(ModelId id)
{
    return id == model::TpsGsi || id == model::WildGsi ? GeoComFamily::Leica : GetGeoComFamily(id);
}

constexpr bool isGeoComRobot(ModelId id)
{
    return id == model::TpsRobot || id == model::IconRobot || id == model::Nova || id == model::Zoom80;
}

/// Ways to search for a prism. The values are bits, so that ModelRecord::searchModes can list several.
enum SearchMode : int {
    NoSearch = 0,
    SearchFixedWindow = 16,
    SearchAroundTelescope = 32,
    PowerSearchRight = 64,
    PowerSearchLeft = 128,
    PowerSearchWindow = 256,
    SearchByRemoteControl = 1024,
    SearchByRemoteLight = 2048,
    SearchByRemoteControlFast = 4096,
};

constexpr bool IsPowerSearchMode(int mode) { return mode == PowerSearchRight || mode == PowerSearchLeft; }

} // namespace t2
