#pragma once

#include "exchange/points/coordinateimport.h"
#include "exchange/points/listhabits.h"
#include "job/replay/rawreplay.h"
#include "points/ui/pointdesk.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <memory>

class CComboEx;
class CEditEx;
class QLabel;
class SwitchBtn;
class ValueCard;

/// Brings the points of a text file into the project, after it said what will become of them.
class CDlgImportXYZ : public CXGDialog {
    Q_OBJECT
public:
    /// Both borrowed.
    CDlgImportXYZ(PointDesk &desk, ListHabits &habits, QWidget *parent = nullptr);

    /// As if it had been chosen in the file browser. False: it is no list of points, and the surveyor was told.
    bool openFile(const QString &path);
    /// Points that the last run stored.
    int storedCount() const { return m_stored; }

protected:
    void OnOK() override;

private:
    void makeFields();
    void chooseFile();
    /// Only with northings and eastings exchanged do they lie where the project's points are. The area of its
    /// coordinate system alone is no proof: in that of a UTM zone many a foreign grid lies by chance. Unless both signs
    /// have to change as well.
    bool liesOnlyTheOtherWayRound(const scene::Box &area) const;
    void takeHeadings();
    /// Where the headings leave it open, and the points would lie well either way.
    bool haveElevationsOther() const;
    bool isOrderOpen() const;
    bool isAreaSettled();
    ImportOptions options() const;
    void makePlan();
    void askForZeros();
    /// Points of the field, under whose names the list has others, give way to those unless the surveyor says that they
    /// are the same. False: that failed.
    bool giveWay();
    /// It comes to nothing.
    void takeNamesBack();
    void showPlan();
    void showFirstPoint();
    /// The line before which the import ends, 0 for none.
    qint64 askAboutLines();
    /// Asks whether points of the field stay where the file has them elsewhere, and those that the file has as they
    /// were before a correction.
    void askWhatStays(ImportOptions &options);
    bool takeNames(const ImportOptions &chosen);
    void followMoved(const ImportOptions &options);
    [[nodiscard]] std::optional<Failure> rename(const QHash<QString, QString> &names);
    void ImportFile(qint64 upToLine, const ImportOptions &chosen);

    PointDesk &m_desk;
    ListHabits &m_habits;
    std::unique_ptr<PositionConverter> m_positions;
    CoordinateImport m_import;
    ImportPlan m_plan;
    QHash<QString, QString> m_namesBefore; // the import, by the present ones
    Renumbering m_renumbering;
    bool m_isOpen = false;
    int m_stored = 0;

    CEditEx *m_file;
    CComboEx *m_format;
    CComboEx *m_order;
    int m_chosenOrder = 0; // by the surveyor; what is found in one file does not stand for the next
    QLabel *m_orderNote;
    bool m_isOrderByPlace = false;
    bool m_isOrderByNames = false; // that the project has, too
    int m_elevationUnit = 0; // by the headings
    bool m_hasLetters = false; // X and Y stand over the coordinates, and the surveyor has not chosen their order
    QSet<QString> m_lostZeros; // said the surveyor of this file
    bool m_hasOtherSigns = false; // than the project's, said the surveyor of this file
    double m_zoneInEasting = 0; // of this file, beside the project's eastings
    CComboEx *m_unit;
    int m_chosenUnit; // by the surveyor
    CComboEx *m_separator;
    CComboEx *m_role;
    SwitchBtn *m_replaces;
    SwitchBtn *m_writesRecords;
    ValueCard *m_counts;
    QLabel *m_remark;
    QLabel *m_firstHeading;
    ValueCard *m_first;
};
