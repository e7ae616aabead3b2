#pragma once

#include "gnss/base/baseposition.h"
#include <QObject>

class CComboEx;
class CForm;
class TypedField;

/// The fields of a form for one position, typed either as latitude, longitude and height or as project coordinates.
/// The other three follow.
class PositionFields : public QObject {
    Q_OBJECT
public:
    /// Form and host are borrowed. The name is that of entering project coordinates.
    PositionFields(CForm &form, const GnssHost &host, const QString &gridName);

    void setPosition(const KnownPosition &position);
    const KnownPosition &position() const { return m_position; }
    bool isGrid() const;
    void setGrid(bool isGrid);
    /// Only the three that are typed are shown.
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
    std::array<TypedField *, 3> m_grid; // in the project's order
};
