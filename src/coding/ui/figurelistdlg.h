#pragma once

#include "coding/ui/automaplistdlg.h"
#include "uikit/rowmodel.h"

class CFigures;
class TopoState;
struct figure_rec;

/// What the figure windows work with. All references are borrowed.
struct FigureContext {
    CFigures &figures;
    CEdFcfDoc &codes;
    TopoState &topo;
    CodeChooser chooseCode;
    /// Continues the line on the map, or begins one for nullptr. Not set where this is not available.
    std::function<void(const figure_rec *figure)> joinPoints = {};
    /// Adds a corner that is not measured. Not set where this is not available.
    std::function<void(const figure_rec *figure)> addCorner = {};
    /// Shows the project's points. Returns nullopt if the surveyor chose none.
    std::function<std::optional<QString>()> choosePoint = {};
};

/// What a figure is chosen for. A finished one must be reopened before it can be drawn on.
enum class FigureChoice { ToDrawOn, ToEdit };

/// Shows the list of figures. Returns nullptr if the surveyor chose none.
const figure_rec *ChooseFigure(
    const FigureContext &context, bool showsAll, QWidget *parent, FigureChoice choice = FigureChoice::ToEdit);

/// The list of the project's figures, to choose one, and to create, close, finish, reopen and delete figures.
class CFigureListDlg : public CXGDialog {
public:
    CFigureListDlg(const FigureContext &context, bool showsAll, FigureChoice choice, QWidget *parent);

    const figure_rec *selected() const;

private:
    QWidget *makeButtons();
    void fill(const figure_rec *figureToSelect);
    void showButtons();
    void showChanged();
    void newFigure();
    void closeAndRun(const std::function<void(const figure_rec *)> &tool);
    void toggleStatus(const figure_rec &figure);
    void closeLoop(const figure_rec &figure);
    void endLineCommand(const figure_rec &figure);

    FigureContext m_context;
    FigureChoice m_choice;
    RowModel *m_rows;
    GridView *m_grid;
    CBtn *m_openOnly = nullptr;
    CBtn *m_status = nullptr;
    CBtn *m_addCorner = nullptr;
    QList<CBtn *> m_forSelected;
};

/// The points of a line in their order. The surveyor can insert a point behind one of them, or remove one from the
/// line.
class FigurePointsDlg : public CXGDialog {
public:
    FigurePointsDlg(const FigureContext &context, const figure_rec &figure, QWidget *parent);

private:
    const figure_rec *figure() const;
    void fill(int row);
    void showButtons(int row);
    void insertPoint();
    void removePoint();

    FigureContext m_context;
    int m_figure;
    RowModel *m_rows;
    GridView *m_grid;
    CBtn *m_insert;
    CBtn *m_remove;
};

/// Asks for the code and the name of a new figure.
class CDlgNewFig : public CXGDialog {
public:
    CDlgNewFig(const FigureContext &context, QWidget *parent);

    QString code() const { return m_code; }
    QString name() const;

private:
    void setCode(const QString &code);

    FigureContext m_context;
    QString m_code;
    CBtn *m_codeButton;
    CEditEx *m_name;
    class QLabel *m_label;
};
