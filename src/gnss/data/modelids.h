#pragma once

#include <QtGlobal>

/// Codes of the receiver models that drivers compare, because models of one family differ. The upper 16 bits are the
/// manufacturer, the lower 16 the model; settings files store these codes. The receiver table has more models. Code
/// that serves all families checks a model's traits instead.
namespace receiver {

inline constexpr quint32 Aps3 = 0x10001;
inline constexpr quint32 A20Novatel = 0x20001;
inline constexpr quint32 A20Trimble = 0x20002;
inline constexpr quint32 A30 = 0x20004;
inline constexpr quint32 S82V = 0x30001;
inline constexpr quint32 S82Of2013 = 0x30004;
inline constexpr quint32 Gps900 = 0x100004;
inline constexpr quint32 Sr530 = 0x100008;
inline constexpr quint32 Sr520 = 0x100010;
inline constexpr quint32 Sr510 = 0x100020;
inline constexpr quint32 Gs15 = 0x100040;
inline constexpr quint32 Gs14 = 0x100100;
inline constexpr quint32 ProMark100 = 0x200002;
inline constexpr quint32 BasicNmea = 0x400001;
inline constexpr quint32 ProPakLb = 0x800008;
inline constexpr quint32 Grx1 = 0x1000001;
inline constexpr quint32 StonexS8 = 0x2000001;
inline constexpr quint32 StonexS9 = 0x2000002;
inline constexpr quint32 Gr3 = 0x4000001;
inline constexpr quint32 HiPer = 0x4000002;
inline constexpr quint32 Nv3 = 0x10000001;
inline constexpr quint32 Tko = 0x10000002;
inline constexpr quint32 Sf3040 = 0x20000001;
inline constexpr quint32 Smt888 = 0x40000001;
inline constexpr quint32 V30 = 0x80000001;
inline constexpr quint32 Zenith25 = 0x80010002;
inline constexpr quint32 K9T = 0x80030001;
inline constexpr quint32 R90T = 0x80040001;
inline constexpr quint32 K200 = 0x80100001;
// These models have a driver but no row in the receiver table, so the surveyor cannot select them.
inline constexpr quint32 HemisphereWithPortC = 0x40004;
inline constexpr quint32 WakingNovatel = 0x800010;

} // namespace receiver
