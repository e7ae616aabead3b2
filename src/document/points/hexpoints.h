#pragma once

#include <QString>

#include <memory>
#include <vector>

/// A point of a HexagonLandXML file, with each value as the file has it.
class CHexPoint {
public:
    QString GetUniqueID() const { return m_uniqueID; }
    QString GetCode() const { return m_code; }
    QString GetNorthing() const { return m_northing; }
    QString GetEasting() const { return m_easting; }
    QString GetHeightO() const { return m_heightO; } // above the geoid
    QString GetHeightE() const { return m_heightE; } // above the ellipsoid
    void SetUniqueID(const QString &text) { m_uniqueID = text; }
    void SetCode(const QString &text) { m_code = text; }
    void SetNorthing(const QString &text) { m_northing = text; }
    void SetEasting(const QString &text) { m_easting = text; }
    void SetHeightO(const QString &text) { m_heightO = text; }
    void SetHeightE(const QString &text) { m_heightE = text; }

private:
    QString m_uniqueID, m_code, m_northing, m_easting, m_heightO, m_heightE;
};

/// The points in the order of the file. They only become survey points if the surveyor wants that.
class CHexPointCollection {
public:
    unsigned GetCount() const { return unsigned(m_points.size()); }
    const CHexPoint *GetAt(unsigned index) const { return index < m_points.size() ? m_points[index].get() : nullptr; }
    bool Add(std::unique_ptr<CHexPoint> point)
    {
        if (!point)
            return false;
        m_points.push_back(std::move(point));
        return true;
    }

private:
    std::vector<std::unique_ptr<CHexPoint>> m_points;
};
