#pragma once

#include "exchange/dxf/dxfdrawing.h"
#include "exchange/dxf/dxfgroups.h"

#include <map>

/// Reads the layers of an ASCII DXF file, and its lines, polylines, arcs, circles, points and texts. All other
/// entities are counted.
class DxfReader {
public:
    static constexpr std::size_t maxLayers = 499; // of the layer table

    /// The file is open, and borrowed.
    explicit DxfReader(QIODevice &file, ExchangeProgress progress = {}) : m_groups(file, std::move(progress)) { }

    /// A failure names the line. The remark of a sound file tells what was passed over.
    ExchangeOutcome read(const QString &fileName);
    const DxfDrawing &drawing() const { return m_drawing; }
    /// From the file's numbers to those of the project.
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
    std::map<std::string, quint32, std::less<>> m_layerByName;
    std::optional<quint32> m_lastLayer;
};
