#pragma once

#include <QPointer>
#include <QWidget>

class CBtn;
class CComboEx;
class CEditEx;
class QLabel;

/// The base class of the bars that are docked beside the map. Its widgets stand in one row, and wrap into further rows
/// on a narrow screen. While its keys are active, Enter moves the focus to the next widget and Escape ends the tool.
///     auto *bar = new CXGToolbar(frame);
///     bar->addButton({}, "list", MenuCommand);
///     CEditEx *point = bar->addEdit(CLoadStr(text::PointName), "1042");
///     connect(bar, &CXGToolbar::commandGiven, controller, &Controller::run);
class CXGToolbar : public QWidget {
    Q_OBJECT
public:
    enum Command { Accept = 1, Escape = 2 };

    explicit CXGToolbar(QWidget *parent = nullptr);

    CBtn *addButton(const QString &caption, const QString &icon, int command);
    CEditEx *addEdit(const QString &label, const QString &value = {}, const QString &unit = {}, int modes = 0);
    CComboEx *addCombo(const QString &label, const QStringList &items = {});
    /// Adds any other widget. With a share above 0 it gets that part of the spare width.
    void add(QWidget *piece, int share = 0);
    /// Adds a text in a row of its own, which is as high as the text needs.
    void addRow(QLabel *text);
    /// Lets the next widget start a new row on a narrow screen.
    void breakRow();

    /// On a low screen, makes the widgets as narrow as a finger allows, so that they fit into one row and leave more
    /// room for the map.
    void setTightOnLowScreen(bool isTight) { m_isTightOnLowScreen = isTight; }

    void setKeysActive(bool areActive) { m_keysActive = areActive; }
    void setEnterMovesOn(bool movesOn) { m_enterMovesOn = movesOn; }
    /// Makes Enter on `control` emit `command` instead of moving the focus.
    void setDefaultControl(QWidget *control, int command = Accept);
    void setEscapeCommand(int command) { m_escapeCommand = command; }
    /// Emits the Escape command, wherever the key was pressed. Does nothing and returns false while the bar's keys are
    /// not active.
    bool escape();

    /// Called when the theme or the screen size has changed. Override it in bars that position something themselves.
    virtual void ApplyScaling() { }

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override { return place(width, false); }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

signals:
    void commandGiven(int command);

protected:
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override;
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;

private:
    struct Piece {
        QPointer<QWidget> widget;
        int share;
        bool beginsRow;
        bool isRow = false;
    };
    using Row = QList<Piece>;
    void moveOn();
    int place(int width, bool moves) const;
    QList<Row> wrap(int room) const;
    void keepButtonsTogether(QList<Row> &rows, int room) const;
    int widthOf(const Piece &piece) const;
    int widthOf(const Row &row) const;

    QList<Piece> m_pieces;
    bool m_breaksNext = false;
    bool m_isTightOnLowScreen = false;
    bool m_keysActive = false;
    bool m_enterMovesOn = true;
    QPointer<QWidget> m_defaultControl;
    int m_defaultCommand = Accept;
    int m_escapeCommand = Escape;
};
