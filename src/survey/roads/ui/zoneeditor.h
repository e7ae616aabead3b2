#pragma once

#include "document/roads/grademodelqm.h"
#include "survey/roads/ui/listpage.h"

class CComboEx;
class PropertyGrid;

/// Edits how one zone of a template changes along the road, with lists of its slopes, widths, and cut and fill slopes.
class CZoneEditorDlg : public ListPage {
public:
    /// Borrows the template, which must be a working copy.
    CZoneEditorDlg(Workbench &bench, const GradeSurfaceQM &roadTemplate, int side);

    /// Runs the editor on a zone of the template. Returns true if it was changed; otherwise the zone is as before.
    bool Open(Zone &zone);

private:
    enum Page { Summary, Verticals, Widths, CutFill };
    Page page() const;
    std::vector<Element *> elements() const;
    std::pair<double, double> stationsOf(const Element &element) const;
    QString stationAt(double internal) const;
    scene::Box sketch(scene::Key segment, const Element *element) const;

    void fill(int selected = -1);
    QList<RowModel::Row> summaryRows() const;
    QStringList textsOf(const Element &element) const;
    void showSelection() override;

    void addElement();
    bool edit(Element &element);
    template <class Range> void addStations(PropertyGrid &grid, Range &range);
    void addVerticals(PropertyGrid &grid, ZoneSlope &slope);
    void openSelected() override;
    void deleteElements(const std::vector<Element *> &elements, const QString &question);

    const GradeSurfaceQM &m_template;
    int m_side;
    StationNumbers m_stations;
    double m_roadEnd; // internal station
    Zone *m_zone = nullptr;
    CComboEx *m_page;
    CBtn *m_add, *m_edit, *m_delete, *m_deleteAll;
};

/// Adds the choice between a slope and a vertical distance.
void addVerticalType(PropertyGrid &grid, const std::function<int()> &get, const std::function<void(int)> &set);
inline const QString templateHelp = QStringLiteral("manual_entry_template.htm");
