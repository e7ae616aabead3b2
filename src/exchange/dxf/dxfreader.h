#pragma once

#include "exchange/dxf/dxfdrawing.h"
#include "exchange/dxf/dxfgroups.h"

#include <map>

/// Reads an ASCII DXF file: its layers, lines, polylines, arcs, circles, points and texts. Other entities are skipped
/// and counted.
class DxfReader {
public:
    static constexpr std::size_t maxLayers = 499; // in the file's table of layers

    /// Borrows `file`, which must be open.
    explicit DxfReader(QIODevice &file, PercentCallback progress = {}) : m_groups(file, std::move(progress)) { }

    /// Reads the file. `fileName` is used in messages. After success, a remark lists what was skipped.
    ExchangeOutcome read(const QString &fileName);
    const DxfDrawing &drawing() const { return m_drawing; }
    /// Multiplies all coordinates by the factor from the file's unit to the project's.
    void convert(double factor);

private:
    bool readSections();
    bool ReadSection();
    bool readHeader();
    bool SkipSection();
    bool ReadTables();
    bool ReadTable();
    bool readLayer(int &colour, int &flags);
    bool ReadEntities();
    bool readEntity(DxfEntity &entity);
    void readValue(DxfEntity &entity);
    bool readPolyline();
    bool skipEntity();
    /// Draws the entity, unless it lies on a layout sheet.
    void draw(const DxfEntity &entity, const std::function<void(DxfShapes &)> &insert);

    quint32 layerNamed(std::string_view name);
    QString decoded(std::string_view bytes) const;
    QString failureText(const QString &fileName) const;
    QString skippedEntitiesText() const;

    DxfGroups m_groups;
    DxfDrawing m_drawing;
    QByteArray m_codePage;
    bool m_isOld = false; // the file states a version that writes texts in its code page
    std::map<std::string, quint32, std::less<>> m_layerByName; // by each spelling in the file
    QHash<QString, quint32> m_layerWithoutCase;
    std::optional<quint32> m_lastLayer;
};
