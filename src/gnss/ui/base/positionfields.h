#pragma once

#include "gnss/base/baseposition.h"
#include <QObject>

class CComboEx;
class CForm;
class TypedField;

/// The fields of a form for one position. The surveyor enters either latitude, longitude and height, or project
/// coordinates; the other three values are computed.
class PositionFields : public QObject {
    Q_OBJECT
public:
    /// Borrows `form` and `host`. `gridName` is the caption of the choice to enter project coordinates.
    PositionFields(CForm &form, const GnssHost &host, const QString &gridName);

    void setPosition(const KnownPosition &position);
    const KnownPosition &position() const { return m_position; }
    bool isGrid() const;
    void setGrid(bool isGrid);
    /// Shows only the three fields that are typed.
    void hideComputed();

signals:
    void edited();
    void formChanged();

private:
    void takeEntry();
    void Refresh(bool showsTyped);
    TypedField *&gridField(bool isNorthing);

    CForm &m_form;
    const GnssHost &m_host;
    KnownPosition m_position;
    bool m_hidesComputed = false;
    CComboEx *m_entry;
    std::array<TypedField *, 3> m_geodetic; // latitude, longitude, height
    std::array<TypedField *, 3> m_grid; // in the project's coordinate order
};
