#pragma once

#include <QByteArray>
#include <QString>

namespace geodesy {

/// The fields of a definition record, given by their offsets in bytes. Numbers are little-endian doubles, and texts end
/// with a zero byte.
struct NumberField {
    int offset;
};
struct ShortField {
    int offset;
};
struct TextField {
    int offset;
    int size;
};

/// A record of a user-defined system. It keeps all bytes of the file, so that fields which this program does not use
/// are preserved.
class DefinitionRecord {
public:
    explicit DefinitionRecord(int size) : m_bytes(size, '\0') { }
    explicit DefinitionRecord(QByteArray bytes) : m_bytes(std::move(bytes)) { }

    const QByteArray &bytes() const { return m_bytes; }

    double get(NumberField field) const;
    int get(ShortField field) const;
    QString get(TextField field) const;
    void set(NumberField field, double value);
    void set(ShortField field, int value);
    void set(TextField field, const QString &value); // shortened to fit into the field

private:
    QByteArray m_bytes;
};

namespace systemfield {
inline constexpr int size = 728;
inline constexpr TextField key{0, 24}, datum{24, 24}, ellipsoid{48, 24}, projection{72, 24}, group{96, 24},
    unit{192, 16}, description{584, 64}, source{648, 64};
inline constexpr NumberField parameter(int number) { return {216 + 8 * (number - 1)}; } // 1 to 24
inline constexpr NumberField originLongitude{408}, originLatitude{416}, falseEasting{424}, falseNorthing{432},
    scaleReduction{440}, unitScale{448}, mapScale{456}, scale{464}, minLongitude{520}, minLatitude{528},
    maxLongitude{536}, maxLatitude{544}, minX{552}, minY{560}, maxX{568}, maxY{576};
inline constexpr ShortField quadrant{712}, protect{718};
} // namespace systemfield

namespace datumfield {
inline constexpr int size = 364;
inline constexpr TextField key{0, 24}, ellipsoid{24, 24}, name{208, 64}, source{272, 64};
inline constexpr NumberField shiftX{152}, shiftY{160}, shiftZ{168}, rotationX{176}, rotationY{184}, rotationZ{192},
    scale{200}, originX{340}, originY{348}, originZ{356};
inline constexpr ShortField protect{336}, method{338};
} // namespace datumfield

namespace ellipsoidfield {
inline constexpr int size = 208;
inline constexpr TextField key{0, 24}, name{64, 64}, source{128, 64};
inline constexpr NumberField semiMajorAxis{32}, semiMinorAxis{40}, flattening{48}, eccentricity{56};
inline constexpr ShortField protect{192};
} // namespace ellipsoidfield

} // namespace geodesy
