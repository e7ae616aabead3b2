#include "galleryscreens.h"

#include "uikit/rowmodel.h"
#include "uikit/ui/bars/readout.h"
#include "uikit/ui/bars/xgtoolbar.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/keypad.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"
#include "uikit/ui/dialogs/waitdlg.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/limitslist.h"
#include "uikit/ui/forms/panes.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/lists/optiontree.h"

#include <QApplication>
#include <QDir>
#include <QPainter>
#include <QTemporaryDir>
#include <QVBoxLayout>

namespace {

void openMainMenu()
{
    CMenuPage menu("Main menu", "Harbour Road");
    menu.SetHeaderStyle(CXGDialog::OkCancel);
    menu.SetHelpPage("Keypad.htm");
    menu.SetOkButton("Back to map", "map");
    menu.SetCancelButton("Exit", "box-arrow-right");
    int command = 100;
    for (const auto &[caption, icon] :
        {std::pair{"Projects", "folder2-open"}, {"Settings", "gear"}, {"Measure", "prism"}, {"Survey", "total-station"},
            {"Calculate", "calculator"}, {"Stake out", "stake"}, {"Roads", "curve"}, {"Points and data", "database"},
            {"Import, export", "arrow-down-up"}, {"About", "info-circle"}})
        menu.addEntry(caption, icon, command++);
    menu.DoModal();
}

void openShortMenu()
{
    CMenuPage menu("Calculate", "Harbour Road");
    menu.addEntry("Inverse", "arrow-left-right", 100);
    menu.addEntry("Area and perimeter of a closed figure", "pentagon", 101);
    menu.addEntry("Triangle", "triangle", 102)->setEnabled(false);
    menu.addEntry("Intersection", "x-lg", 103);
    menu.DoModal();
}

void openStorePoint()
{
    CXGDialog dialog;
    dialog.SetTitle("Store point");
    dialog.SetHelpPage("Keypad.htm");
    dialog.SetOkButton("Store");
    CForm *form = dialog.form();
    form->addText("Name", "1042");
    form->addText("Code", "CURB");
    CEditEx *height = form->addNumber("Antenna height", "2.000", "m");
    form->addValues({{"Northing", "48213.764", "m"}, {"Easting", "21987.310", "m"}, {"Elevation", "12.482", "m"}});
    const QList<CBtn *> kinds = form->addButtons({{"Line", "slash-lg"}, {"Smooth", "bezier"}, {"Arc", "curve"}});
    for (CBtn *kind : kinds)
        kind->setCheckable(true);
    kinds.first()->setChecked(true);
    form->addButtons({{"Add note", "chat-left-text"}, {"Attributes", "tags"}});
    form->addButtons({{"Advanced", "sliders"}, {"Quality", "info-circle"}});
    dialog.setFirstField(height);
    dialog.DoModal();
}

void openFieldStates()
{
    CXGDialog dialog;
    dialog.SetTitle("Fields in every state");
    dialog.SetSubtitle("Harbour Road, a project with quite a long name");
    dialog.SetHeaderStyle(CXGDialog::OkExtraCancel);
    dialog.SetExtraButton("Check", "patch-check");
    CForm *form = dialog.form();
    form->addHeading("Names");
    form->addText("Point at the beginning of the line", "Manhole cover 1187-4");
    CEditEx *wrong = form->addNumber("Radius", "-4", "m");
    form->addText("Measured by", "M. Hansen")->SetReadOnly(true);
    form->addText("Not needed here")->setEnabled(false);
    form->addPassword("Password")->setText("secret");
    form->addCombo("Coordinate order", {"North, east", "East, north"});
    form->addSwitch("Letters in names", true);
    form->addSwitch("Time stamps");
    SwitchBtn *off = form->addSwitch("Only with a receiver", true);
    off->setEnabled(false);
    form->addNote("The radius is positive when the curve bends to the right.");
    CBtn *disabled = form->addButtons({{"Show on map", "map"}, {"Measure", "rover"}}).last();
    disabled->setEnabled(false);
    dialog.okButton()->setEnabled(false);
    dialog.setFirstField(wrong);
    form->refuse(wrong);
    dialog.DoModal();
}

void openButtons()
{
    CXGDialog dialog;
    dialog.SetTitle("Buttons");
    dialog.SetHeaderStyle(CXGDialog::OkNarrowCancel);
    dialog.SetExtraButton({}, "trash");
    CForm *form = dialog.form();
    const auto row = [&](CBtn::Role role, const QString &name) {
        const QList<CBtn *> buttons
            = form->addButtons({{name, "check-lg"}, {"Pressed", "check-lg"}, {"Off", "check-lg"}});
        for (CBtn *button : buttons)
            button->setRole(role);
        buttons[1]->setCheckable(true);
        buttons[1]->setChecked(true);
        buttons[2]->setEnabled(false);
        buttons[0]->setTip("A button tells more when it is held.");
    };
    row(CBtn::Plain, "Plain");
    row(CBtn::Tonal, "Tonal");
    row(CBtn::Flat, "Flat");
    row(CBtn::Primary, "Main");
    dialog.DoModal();
}

void openProjects()
{
    CXGDialog dialog;
    dialog.SetTitle("Projects");
    dialog.SetOkButton("Open", "folder2-open");
    dialog.addButton("New", "plus-lg", 200);
    dialog.addButton("Delete", "trash", 201);
    dialog.SetCancelButton("Exit", "box-arrow-right");
    RowModel projects({"Project", "Modified"});
    for (const auto &[name, change] : {std::pair{"Harbour Road", "Today 14:32"}, {"Harbour Road drainage", "Yesterday"},
             {"Mill Lane 14", "12 May 2025"}, {"North quarry volumes", "9 May 2025"}, {"Parcel 1187-4", "28 Apr 2025"},
             {"River wall monitoring", "17 Apr 2025"}, {"School extension", "3 Apr 2025"},
             {"Station square", "21 Mar 2025"}})
        projects.addRow({name, change}, name);
    auto *list = new GridView(&projects);
    dialog.setContent(list);
    list->selectRow(0);
    dialog.DoModal();
    list->setModel(nullptr);
}

void openGrid()
{
    CXGDialog dialog;
    dialog.SetTitle("Observations");
    dialog.SetHeaderStyle(CXGDialog::CancelOnly);
    RowModel rows({"Point", "Use", "Direction", "Distance", "Height"});
    rows.setEditable(4);
    for (int i = 0; i < 30; ++i) {
        rows.addRow({QString::number(1020 + i), {}, QStringLiteral("%1.2418").arg(12 * i),
                        QStringLiteral("%1.316 m").arg(40 + i), "1.500"},
            i, i % 3 ? "prism" : "total-station");
        rows.setChecked(i, 1, i % 4);
    }
    auto *grid = new GridView(&rows);
    grid->setWideColumn(0);
    dialog.setContent(grid);
    grid->selectRow(2);
    dialog.DoModal();
    grid->setModel(nullptr);
}

/// A table of 100,000 points, whose texts are only made when they are shown.
class ManyPoints : public QAbstractTableModel {
public:
    int rowCount(const QModelIndex &parent) const override { return parent.isValid() ? 0 : 100'000; }
    int columnCount(const QModelIndex &parent) const override { return parent.isValid() ? 0 : 2; }
    QVariant data(const QModelIndex &index, int role) const override
    {
        if (role != Qt::DisplayRole)
            return {};
        return index.column() == 0 ? QVariant(QString::number(index.row() + 1))
                                   : QVariant(QStringLiteral("%1.250 m").arg(index.row() % 300));
    }
    QVariant headerData(int section, Qt::Orientation, int role) const override
    {
        return role == Qt::DisplayRole ? QVariant(section == 0 ? "Point" : "Elevation") : QVariant();
    }
};

void openLongList()
{
    CXGDialog dialog;
    dialog.SetTitle("100,000 points");
    dialog.SetHeaderStyle(CXGDialog::BackOnly);
    ManyPoints points;
    auto *list = new GridView(&points);
    dialog.setContent(list);
    list->selectRow(5);
    dialog.DoModal();
    list->setModel(nullptr);
}

void openSettings()
{
    CXGDialog dialog;
    dialog.SetTitle("Settings");
    dialog.SetOkButton("Save");
    auto *tree = new COptionTree;
    tree->addCheck(tree->addGroup("Display", false), "Dark screen", false);
    COptionTreeItem *names = tree->addGroup("Point names");
    tree->addCombo(names, "Coordinate order", {"North, east", "East, north"});
    auto *letters = tree->addCheck(names, "Letters in names", true,
        "Allow names such as A12 or TP-3. When this is off, a name is a whole number between the lowest and the "
        "highest number.");
    tree->addEdit(names, "Lowest number", "1")->SetReadOnly(true);
    tree->addEdit(names, "Highest number", "999999")->SetReadOnly(true);
    tree->addCheck(names, "Ask about new codes", true);
    tree->addCheck(names, "Time stamps", false);
    tree->addEdit(names, "Antenna height", "2.000")->SetUnit("m");
    COptionTreeItem *labels = tree->addGroup("Map labels");
    tree->addCheck(labels, "Point name", true);
    tree->addText(labels, "Characters", "Roboto");
    dialog.setContent(tree);
    tree->SetSelectedItem(letters);
    dialog.DoModal();
}

void openMeasure()
{
    CXGDialog dialog;
    dialog.SetTitle("Measure point");
    dialog.SetSubtitle("Point 1042 CURB");
    dialog.SetOkButton("Store");
    dialog.okButton()->setEnabled(false);
    auto *panes = new Panes;
    auto *progress = new ProgressCard;
    progress->setTexts("Hold the pole still", "7 of 10 epochs averaged");
    progress->setProgress(7, 10);
    auto *limits = new LimitsList;
    limits->addRow({"Solution", {}, "RTK fixed", LimitsList::Good});
    limits->addRow({"Horizontal", "max 0.020 m", "0.008 m", LimitsList::Good});
    limits->addRow({"Vertical", "max 0.030 m", "0.034 m", LimitsList::Bad});
    limits->addRow({"PDOP", "max 3.0", "1.4", LimitsList::Good});
    limits->addRow({"Satellites", "min 6", "18", LimitsList::Waiting});
    auto *logging = new ProgressCard;
    logging->setTexts("Raw data logged", "5 of 5 min");
    logging->setReady(true);
    panes->addLeft(progress, 1);
    panes->addLeft(logging);
    panes->addRight(limits);
    dialog.setContent(panes);
    dialog.DoModal();
}

/// The bars that surround a map. The map itself is only suggested.
class MapScreen : public CXGDialog {
public:
    explicit MapScreen(bool isStakeOut)
    {
        SetHeaderStyle(NoButtons);
        header()->hide();
        m_readout = new Readout(this);
        if (isStakeOut)
            m_readout->setCells({{"North", {}, "1.243", "m", Readout::Off, "arrow-up"},
                {"East", {}, "0.318", "m", Readout::Off, "arrow-right"},
                {"Fill", {}, "0.004", "m", Readout::On, "arrow-bar-up"}});
        else
            m_readout->setCells({{"Northing", "N", "48213.764", "m"}, {"Easting", "E", "21987.310", "m"},
                {"Elevation", "Elev.", "12.482", "m"}});

        m_side = new QWidget(this);
        auto *column = new QVBoxLayout(m_side);
        column->setContentsMargins(8, 8, 8, 8);
        column->setSpacing(8);
        const auto cell = [&](const QString &label, const QString &value, StatusCell::State state) {
            auto *made = new StatusCell(label);
            made->setValue(value, state);
            column->addWidget(made);
        };
        cell({}, isStakeOut ? "Float" : "Fixed", isStakeOut ? StatusCell::Caution : StatusCell::Good);
        cell("PDOP", "1.4", StatusCell::Plain);
        cell("Sats", "18", StatusCell::Plain);
        auto *measure = new CBtn("Measure", "rover");
        measure->SetIcon("rover", 44);
        measure->setIconAbove(true);
        measure->setRole(CBtn::Primary);
        measure->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
        column->addWidget(measure, 1);

        m_bar = new CXGToolbar(this);
        // Every button returns to the gallery.
        connect(m_bar, &CXGToolbar::commandGiven, this, [this] { EndDialog(Cancel); });
        if (isStakeOut) {
            for (const auto &[caption, icon] :
                {std::pair{"Info", "info-circle"}, {"Zoom", "zoom-in"}, {"Settings", "gear"}, {"Stop", "x-lg"}})
                m_bar->addButton(caption, icon, 300);
            return;
        }
        m_bar->addButton({}, "list", 300);
        m_bar->addEdit("Point", "1042");
        m_bar->addCombo("Code", {"CURB", "TREE"});
        m_bar->breakRow();
        for (const char *icon : {"slash-lg", "bezier", "curve"})
            m_bar->addButton({}, icon, 300);
        m_bar->addCombo("Figure", {"CURB-3"});
    }

protected:
    void arrange() override
    {
        if (!m_bar)
            return;
        const Theme &theme = Theme::current();
        const int side = theme.measuringBarWidth();
        const bool isPortrait = theme.screen() == Theme::Portrait;
        const int inner = isPortrait ? width() : width() - side;
        const int top = m_readout->sizeHint().height();
        const int bottom = height() - m_bar->heightForWidth(inner);
        m_readout->setGeometry(0, 0, inner, top);
        m_bar->setGeometry(0, bottom, inner, height() - bottom);
        m_side->setGeometry(width() - side, isPortrait ? top : 0, side, isPortrait ? bottom - top : height());
    }

    void paintEvent(QPaintEvent *) override { QPainter(this).fillRect(rect(), Theme::current().colour(Tone::Surface)); }

private:
    Readout *m_readout = nullptr;
    QWidget *m_side = nullptr;
    CXGToolbar *m_bar = nullptr;
};

void askThree()
{
    CPrompt box("Point 1042 exists");
    box.SetOkButton("Replace");
    box.SetExtraButton("Store as 1043");
    box.PromptWithExtraButton("Replace the stored point, or keep it and store the new one as 1043?");
}

void tellLong()
{
    QString text;
    for (int i = 1; i < 60; ++i)
        text += QStringLiteral("Line %1: the point was not read because its name is missing.\n").arg(i);
    CPrompt("Points were left out").ShowMessage(text, "Don't show this again");
}

void openFiles(int options)
{
    QTemporaryDir folder;
    QDir(folder.path()).mkpath("Harbour Road/Photos");
    QDir(folder.path()).mkpath("Mill Lane 14");
    for (const QString &name : {QString("points.csv"), QString("check points.csv"),
             QString("a very long name that somebody has typed on a quiet afternoon in the office.csv"),
             QString("notes.txt")}) {
        QFile file(folder.filePath(name));
        if (file.open(QIODevice::WriteOnly))
            file.write(QByteArray(1536, 'x'));
    }
    CFileBrowse browser;
    browser.SetTitle(options & CFileBrowse::Save  ? "Export points"
            : options & CFileBrowse::ChooseFolder ? "Choose a folder"
                                                  : "Import points");
    browser.SetOptions(options);
    browser.SetPattern("*.csv");
    browser.SetStartFolder(folder.path());
    browser.SetFileName("points.csv");
    browser.DoModal();
}

void openWait()
{
    CWaitDlg wait("Connecting the receiver", "Asking for its model");
    wait.queue()->setProgress(7, 10);
    wait.DoModal();
}

} // namespace

const QList<GalleryScreen> &galleryScreens()
{
    static const QList<GalleryScreen> screens{
        {"menu", "Main menu", "list", openMainMenu},
        {"menu-short", "Short menu", "list-ul", openShortMenu},
        {"point", "Form", "ui-checks", openStorePoint},
        {"fields", "Fields in every state", "input-cursor", openFieldStates},
        {"buttons", "Buttons", "app-indicator", openButtons},
        {"projects", "List", "folder2-open", openProjects},
        {"grid", "Grid", "table", openGrid},
        {"long-list", "Long list", "list-ol", openLongList},
        {"settings", "Option tree", "gear", openSettings},
        {"measure", "Limits", "speedometer", openMeasure},
        {"map", "Bars around the map", "map", [] { MapScreen(false).DoModal(); }},
        {"stake-out", "Staking out", "stake", [] { MapScreen(true).DoModal(); }},
        {"prompt-three", "Question", "question-circle", askThree},
        {"prompt-notice", "Notice", "info-circle",
            [] { CPrompt("Quillmark").ShowNotice("1043 points were exported."); }},
        {"prompt-long", "Long message", "exclamation-triangle", tellLong},
        {"prompt-input", "Typed answer", "pencil",
            [] { CPrompt("Rename point").PromptInput("Type the new name of point 1042.", "1042", 32); }},
        {"wait", "Waiting", "hourglass-split", openWait},
        {"file-open", "Open a file", "file-earmark", [] { openFiles(CFileBrowse::Open | CFileBrowse::CanView); }},
        {"file-save", "Save a file", "save", [] { openFiles(CFileBrowse::Save | CFileBrowse::MayReplace); }},
        {"file-folder", "Choose a folder", "folder", [] { openFiles(CFileBrowse::ChooseFolder); }},
        {"key-pad", "Key pad", "keyboard", [] { CKeyPadDlg().Run("CURB-3"); }},
        {"help", "Help page", "question-circle", [] { HelpPage(":/help/en/Keypad.htm").DoModal(); }},
        {"text", "Report", "file-earmark-text",
            [] {
                TextPage("Report", "Point        Northing     Easting\n1042        48213.764   21987.310\n").DoModal();
            }},
    };
    return screens;
}
