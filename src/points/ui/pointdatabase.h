#pragma once

#include "job/points/pointlistmodel.h"
#include "points/ui/pointcontext.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <memory>

class CBtn;
class CFindDlg;
class CStaticEx;
class GridView;

/// All points of the project in a list: to look at, find, edit, delete and work with, or to choose one from.
///     CCgPointDBFDlg dialog(context);
///     if (dialog.DoModalInMode(CCgPointDBFDlg::Pick) == CXGDialog::Ok) use(dialog.pickedPoint());
/// Beside the map it is made once and shown again and again: ShowDatabase(Manage), then ShowModeless().
class CCgPointDBFDlg : public CXGDialog {
    Q_OBJECT
public:
    enum Mode { Manage = 0, Pick = 1 };

    /// Borrows `context`.
    explicit CCgPointDBFDlg(PointContext &context, QWidget *parent = nullptr);
    ~CCgPointDBFDlg() override;

    int DoModalInMode(int mode);
    void ShowDatabase(int mode);
    /// Shows the list to select several points for the command with this caption, on the page that has its button.
    void ShowForCommand(int caption);
    QString pickedPoint() const { return m_picked; }

    PointListModel &model() { return m_model; }
    GridView *list() const { return m_list; }

protected:
    void OnOK() override;
    void OnCommand(int command) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void makeList();
    void makeButtons();
    void addCommandsOf(int page);
    void ShowPage(int page);
    void showFunctions();
    void UpdateButtons();
    void showCount();
    int countSelected() const;
    QStringList selectedNames() const;
    void select(const QString &name);
    void runTool(int number);

    void find();
    void EditSelectedPoint();
    void changeCodes();
    void deleteChosen();
    void storeByHand();
    void transform();
    void describe();

    PointContext &m_context;
    PointListModel m_model;
    int m_mode = Manage;
    int m_page = 0;
    QString m_picked;
    std::unique_ptr<CFindDlg> m_find;
    GridView *m_list;
    CStaticEx *m_count;
    CBtn *m_showAll;
    CBtn *m_several;
    struct Function {
        int command;
        int page;
        CBtn *button;
        std::optional<PointCommand> ofTool = std::nullopt;
    };
    QList<Function> m_functions;
};

/// Lets a map tool choose a point from a short list with coordinates. Returns nullopt if the surveyor chose none. With
/// `position`, lists only points that have a GNSS position, and shows it.
std::optional<Pnt> PickPointFromList(PointContext &context, const QString &name, bool position = false,
    const QString &title = {}, QWidget *parent = nullptr);
