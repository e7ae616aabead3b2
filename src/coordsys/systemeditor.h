#pragma once

#include "coordsys/geocsfield.h"

/// Holds the definition of a coordinate system while it is viewed, changed, copied or created.
class SystemEditor {
public:
    enum Mode { New, Copy, Edit, View };
    using Fields = std::vector<CGeocsField>;

    /// Begins with the values of the system `key`, or empty without one. A copy gets a free name.
    SystemEditor(geodesy::Dictionary &dictionary, const CSurveyUtility &utility, Mode mode, const QString &key = {});

    Mode mode() const { return m_mode; }
    bool isReadOnly() const { return m_mode == View; }
    bool hasFixedName() const { return m_mode == Edit || m_mode == View; }

    const QString &name() const { return m_name; }
    /// Sets the name. A short name without a colon gets one, and the first free number.
    void setName(const QString &name);
    const QString &description() const { return m_description; }
    void setDescription(const QString &description) { m_description = description; }

    /// Returns -1 while none is chosen. Another choice replaces the fields; those that the original system also has are
    /// filled with its values.
    int projection() const { return m_projection; }
    void setProjection(int projection);
    int datumMethod() const { return m_datumMethod; }
    void setDatumMethod(int method);

    const Fields &ellipsoidFields() const { return m_ellipsoid; }
    const Fields &datumFields() const { return m_datum; }
    const Fields &projectionFields() const { return m_projectionFields; }
    /// Returns the field with this number; nullptr if there is none.
    const CGeocsField *field(int id) const { return const_cast<SystemEditor *>(this)->find(id); }
    /// Sets a field from typed text. Returns false if the text cannot be read; the field then keeps its value. A new
    /// axis changes the flattening, too. The semi-minor axis may be typed as the inverse flattening, by which most
    /// ellipsoids are published.
    bool setText(int id, const QString &text);

    /// Checks and stores the system. Returns the first problem, with the field to correct; nullopt after success.
    std::optional<FieldProblem> save();

private:
    CGeocsField *find(int id);
    void takeAxes();
    std::optional<FieldProblem> missingValue() const;
    std::optional<FieldProblem> unusedOffset() const;

    geodesy::Dictionary &m_dictionary;
    const CSurveyUtility &m_utility;
    Mode m_mode;
    CGeoCoordSys m_source;
    bool m_hasSource;
    QString m_name;
    QString m_description;
    int m_projection = -1;
    int m_datumMethod = -1;
    Fields m_ellipsoid;
    Fields m_datum;
    Fields m_projectionFields;
};
