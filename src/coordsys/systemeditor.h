#pragma once

#include "coordsys/geocsfield.h"

/// A coordinate system while it is shown, changed, copied or newly made.
class SystemEditor {
public:
    enum Mode { New, Copy, Edit, View };
    using Fields = std::vector<CGeocsField>;

    /// A copy and a new system get a name of their own; without a key the editor starts empty.
    SystemEditor(geodesy::Dictionary &dictionary, const CSurveyUtility &utility, Mode mode, const QString &key = {});

    Mode mode() const { return m_mode; }
    bool isReadOnly() const { return m_mode == View; }
    bool hasFixedName() const { return m_mode == Edit || m_mode == View; }

    const QString &name() const { return m_name; }
    /// One without a colon gets it, with the first number that is free.
    void setName(const QString &name);
    const QString &description() const { return m_description; }
    void setDescription(const QString &description) { m_description = description; }

    /// -1 while none is chosen. Another choice brings other fields, filled where they mean the same as before.
    int projection() const { return m_projection; }
    void setProjection(int projection);
    int datumMethod() const { return m_datumMethod; }
    void setDatumMethod(int method);

    const Fields &ellipsoidFields() const { return m_ellipsoid; }
    const Fields &datumFields() const { return m_datum; }
    const Fields &projectionFields() const { return m_projectionFields; }
    /// The field by its number, or null.
    const CGeocsField *field(int id) const { return const_cast<SystemEditor *>(this)->find(id); }
    /// False when the text cannot be read; the field then keeps its value. A new axis changes the flattening, too. The
    /// semi-minor axis may be typed as the inverse flattening, in which most ellipsoids are published.
    bool setText(int id, const QString &text);

    /// Checks and stores the system. The first problem comes back with the field to go to.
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
