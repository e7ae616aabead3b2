#pragma once

#include "foundation/failure.h"
#include "job/jobstate.h"
#include "totalstation/models/modelids.h"
#include <optional>

class CTargetCollection;
namespace t2 {
struct ModelRecord;
}

/// A target of the total station: a prism, reflective tape, or the bare surface.
class CTarget {
public:
    using enum InstrumentState::TargetKind;
    // Files store the numbers of these two enumerations.
    enum ReflectorKind : int { Prism = 0, Reflectorless = 1, Tape = 2 };
    enum PrismType : int {
        Prism360 = 0,
        Circular,
        NoPrism,
        Mini,
        UserDefined,
        Mini360,
        ReflectiveTape,
        HdsTape,
        Mpr122,
        MiniZero,
    };
    /// The zero of a prism constant. Absolute constants count from the centre of the mark; RoundPrism constants from
    /// the make's round prism, whose absolute constant is -34.4 mm. Targets of earlier versions have AsInstrument:
    /// their constant is used as it is with every instrument.
    enum ConstantReference : int { AsInstrument = 0, Absolute = 1, RoundPrism = 2 };
    static constexpr ConstantReference constantReferenceOf(t2::ModelId id)
    {
        return t2::roundPrismOf(id) == t2::GeoComFamily::None ? Absolute : RoundPrism;
    }
    static constexpr int maxTypedNameLength = 16;
    static constexpr int noEDMMode = -1;

    CTarget() = default;
    CTarget(QString name, QString cloneName, ReflectorKind kind, PrismType type, double constantMm,
        InstrumentState::TargetKind manufacturer);
    bool operator==(const CTarget &) const = default;

    /// Returns the target's name. With `asClone`, a cloned target returns the name under which the instrument stores
    /// it.
    QString GetName(bool asClone = false) const;
    /// Sets the name. Fails if it is empty, longer than `maxLength` (0: no limit), has a forbidden character or is
    /// taken in `others`.
    [[nodiscard]] std::optional<Failure> SetName(
        const QString &text, int maxLength = 0, const CTargetCollection *others = nullptr);
    QString GetCloneName() const { return m_cloneName; }
    /// Returns false, and changes nothing, if the name has a forbidden character.
    bool SetCloneName(const QString &text);

    int GetKind() const { return m_manufacturer; }
    bool SetKind(int manufacturer);
    int GetReflectorKind() const { return m_reflectorKind; }
    bool SetReflectorKind(int kind);
    bool IsPrism() const { return m_reflectorKind == Prism; }
    int GetPrismType() const { return m_prismType; }
    bool SetPrismType(int type);
    /// Returns whether this is a built-in target, which the surveyor can neither edit nor delete.
    bool IsDefault() const;
    bool suits(t2::GeoComFamily family) const;

    ConstantReference constantReference() const
    {
        return m_manufacturer == UserTarget ? m_constantReference : RoundPrism;
    }
    void setConstantReference(ConstantReference zero) { m_constantReference = zero; }
    /// Returns this target with its constant converted to `zero`. A constant whose zero is AsInstrument is not
    /// converted.
    CTarget withConstantFrom(ConstantReference zero) const;
    /// Returns the prism constant in millimetres, counted from constantReference().
    double GetPrismConstant() const { return m_constantMm; }
    void SetPrismConstant(double millimetres) { m_constantMm = millimetres; }
    double GetLeicaConstant() const { return m_constantMm - roundPrismMm; }
    void SetFromLeicaConstant(double millimetres) { m_constantMm = millimetres + roundPrismMm; }
    double GetHeight() const { return m_heightMetres; }
    void SetHeight(double metres)
    {
        m_heightMetres = metres;
        m_isHeightGiven = true;
    }
    /// Returns whether the prism's height is 0 although it has not been entered since the program started. Such a
    /// height is only right for a prism on the point itself.
    bool lacksHeight() const { return IsPrism() && m_heightMetres == 0 && !m_isHeightGiven; }
    void takeHeightOf(const CTarget &other)
    {
        m_heightMetres = other.m_heightMetres;
        m_isHeightGiven = other.m_isHeightGiven;
    }

    /// Returns whether the target is cloned: the instrument lacks this built-in prism or has another constant for it,
    /// so the program defines it there as a user's prism.
    bool IsLeicaStyle() const { return m_isCloned; }
    void SetLeicaStyle(bool isCloned) { m_isCloned = isCloned; }

    int GetEDMMode() const { return m_edmMode; }
    void SetEDMMode(int mode);
    /// Returns the first EDM mode of `model` that suits this target. If none does, returns the number after the model's
    /// last mode.
    int FindMatchingEDMMode(const t2::ModelRecord &model) const;
    /// Replaces a mode that the model lacks or that does not suit the target. A model without EDM modes, as used for
    /// manual shots, leaves the mode for the next instrument.
    void CheckEDMMode(const t2::ModelRecord &model);

    static QString GetPrismTypeName(int type);
    static QString GetReflectorKindName(int kind);
    enum GeoComReflector { UndefinedReflector = 0, PrismReflector = 1, TapeReflector = 2 };
    static QString GetManufacturerTypeName(int reflectorCode);
    int reflectorCode() const
    {
        return IsPrism() ? PrismReflector : m_reflectorKind == Tape ? TapeReflector : UndefinedReflector;
    }
    bool IsReflectorKind(int code) const { return code != UndefinedReflector && code == reflectorCode(); }

private:
    static constexpr double roundPrismMm = 34.4;

    int m_manufacturer = UserTarget;
    QString m_name;
    QString m_cloneName;
    int m_reflectorKind = Prism;
    double m_heightMetres = 0;
    bool m_isHeightGiven = false;
    int m_edmMode = noEDMMode;
    int m_prismType = UserDefined;
    double m_constantMm = 0;
    ConstantReference m_constantReference = AsInstrument;
    bool m_isCloned = false;
};
