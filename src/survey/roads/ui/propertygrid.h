#pragma once

#include "foundation/geometry/cogorecords.h"
#include "uikit/ui/forms/form.h"

#include <functional>
#include <memory>

class CSurveyUtility;
class StationNumbers;

/// A form for the values of one object. Values that can be changed now are fields; the others are shown on a card below
/// the fields of their group. An entry is taken when its field is left. A refused entry stays in its field, marked, and
/// changes nothing. While an entry is being typed, the card shows no values, because they would belong to the previous
/// entry.
class PropertyGrid : public CForm {
public:
    enum Kind {
        Coordinate, // any length
        Size, // a length above 0
        Width, // a length of 0 or more: the face of a kerb is vertical
        SpiralRadius, // a size, or infinite when left empty
        Station,
        Direction,
        Angle, // above 0
        Slope, // in percent
        SideSlope // in percent, above 0; it may be typed as a ratio
    };
    using Condition = std::function<bool()>;
    struct Number {
        int caption;
        Kind kind;
        std::function<double()> get;
        std::function<void(double)> set = {}; // empty: the value is only shown
        Condition isEditable = {}; // empty: always
        std::function<QString(double)> refusal = {}; // returns why a value is refused; an empty text if it is accepted
        bool isRise = false; // adds to the caption that a negative value falls
    };
    struct Place {
        int northingCaption, eastingCaption;
        std::function<PntXYZ()> get;
        std::function<void(const PntXYZ &)> set = {};
        Condition isEditable = {};
    };

    /// Borrows the units.
    explicit PropertyGrid(const CSurveyUtility &units);
    ~PropertyGrid() override;

    void add(const Number &number);
    /// Adds both coordinates, in the order of the project's settings.
    void add(const Place &place);
    /// `get` and `set` of `internal` use internal stations. Borrows `stations`.
    void addStation(const StationNumbers &stations, Number internal);
    /// `set` returns false if there is no such point. An empty name means no point.
    void addPoint(
        int caption, std::function<QString()> get, std::function<bool(const QString &)> set, Condition isEditable = {});
    void addName(int caption, std::function<QString()> get, std::function<void(const QString &)> set);
    /// Calls `items` at each refresh. The choice is only visible while `isEditable` returns true.
    void addChoice(int caption, std::function<QStringList()> items, std::function<QString()> get,
        std::function<void(const QString &)> set, Condition isEditable = {});
    /// Adds a choice between texts that stand for numbers.
    void addChoice(int caption, const QList<std::pair<int, int>> &textsAndValues, std::function<int()> get,
        std::function<void(int)> set);

    /// Ends a group: what is added after this stands below the card of the group.
    void endGroup();

    /// Shows the present values.
    void refresh();
    /// Takes entries that were typed but not taken yet. Returns false if one is refused; the surveyor was told why.
    [[nodiscard]] bool commit();
    /// Returns why the first refused entry was refused; an empty text if there is none.
    QString refusal() const;

    /// Called after an entry was accepted (true) or refused (false).
    std::function<void(bool isTaken)> entered;
    /// Called while an entry is typed.
    std::function<void()> typing;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct Row;
    Row &addRow(int caption, Condition isEditable);
    void place(Row &row, CEditEx *edit);
    void type(Row &row);
    void take(Row &row);
    void showCards();

    const CSurveyUtility &m_units;
    std::vector<std::unique_ptr<Row>> m_rows;
    std::vector<ValueCard *> m_cards; // the card of each group
    std::size_t m_group = 0; // of the next row
};

/// Returns a slope in percent as the grid shows it.
QString percentText(double slope);
