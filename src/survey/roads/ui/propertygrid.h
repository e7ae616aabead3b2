#pragma once

#include "foundation/geometry/cogorecords.h"
#include "uikit/ui/forms/form.h"

#include <functional>
#include <memory>

class CSurveyUtility;
class StationNumbers;

/// The values of one thing that is being edited. Those that can be changed now are fields; the others stand on a card
/// below the fields of their group. An entry is taken when its field is left. One that is refused stays there, marked,
/// and changes nothing. Until an entry is taken the card shows no values: they would belong to the entry before.
class PropertyGrid : public CForm {
public:
    enum Kind {
        Coordinate, // any length
        Size, // a length above 0
        Width, // a length from 0: a kerb's face is upright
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
        std::function<void(double)> set = {}; // none: it is only shown
        Condition isEditable = {}; // none: always
        std::function<QString(double)> refusal = {}; // empty for a value that is taken
        bool isRise = false; // the caption says that what is below zero falls
    };
    struct Place {
        int northingCaption, eastingCaption;
        std::function<PntXYZ()> get;
        std::function<void(const PntXYZ &)> set = {};
        Condition isEditable = {};
    };

    /// The units are borrowed.
    explicit PropertyGrid(const CSurveyUtility &units);
    ~PropertyGrid() override;

    void add(const Number &number);
    /// In the project's order of coordinates.
    void add(const Place &place);
    /// `get` and `set` deal in internal stations. The numbers are borrowed.
    void addStation(const StationNumbers &stations, Number internal);
    /// `set` returns false when there is no such point; it gets an empty name for none.
    void addPoint(
        int caption, std::function<QString()> get, std::function<bool(const QString &)> set, Condition isEditable = {});
    void addName(int caption, std::function<QString()> get, std::function<void(const QString &)> set);
    /// The items are asked for at each refresh; the choice is hidden while it is not open.
    void addChoice(int caption, std::function<QStringList()> items, std::function<QString()> get,
        std::function<void(const QString &)> set, Condition isEditable = {});
    /// Between texts that stand for numbers.
    void addChoice(int caption, const QList<std::pair<int, int>> &textsAndValues, std::function<int()> get,
        std::function<void(int)> set);

    /// What is added from now on stands below the card of what was added before.
    void endGroup();

    /// Shows the values as they are now.
    void refresh();
    /// Takes what was typed and not taken yet. False: the surveyor was told why an entry is refused.
    [[nodiscard]] bool commit();
    /// Of the first entry that is refused; empty without one.
    QString refusal() const;

    /// Called after an entry was taken (true) or refused (false).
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
    std::vector<ValueCard *> m_cards; // of each group
    std::size_t m_group = 0; // of the next row
};

/// As the grid shows a slope.
QString percentText(double slope);
