#pragma once

#include "exchange/points/coordinateimport.h"
#include "job/replay/rawreplay.h"
#include "points/ui/pointcontext.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <memory>

class CComboEx;
class CEditEx;
class QLabel;
class SwitchBtn;
class ValueCard;

/// Imports the points of a text file. Before that, shows what will happen to them.
class CDlgImportXYZ : public CXGDialog {
    Q_OBJECT
public:
    /// Borrows `context`.
    explicit CDlgImportXYZ(PointContext &context, QWidget *parent = nullptr);

    /// Opens a file as if the surveyor had chosen it. Returns false if it is no list of points, which the surveyor is
    /// told.
    bool openFile(const QString &path);
    /// Returns the number of points that the last import stored.
    int storedCount() const { return m_stored; }
    /// Returns whether the imported points are to be staked out.
    bool isToStakeOut() const { return options().role == EnumSurveyRoleType::toStakeOut; }

protected:
    void OnOK() override;

private:
    void makeFields();
    void chooseFile();
    ImportOptions options() const;
    void makePlan();
    void updatePlan(const ImportOptions &options);
    void showPlan();
    void showFirstPoint();
    /// If a line cannot be imported, asks whether to go on. Returns the line before which the import ends; 0 to import
    /// the whole file.
    qint64 askAboutLines();
    [[nodiscard]] std::optional<Failure> correctMoved(QString &followedText);
    QString movedPoints() const;
    [[nodiscard]] std::optional<Failure> ImportFile(const ImportOptions &options, const QString &followedText);

    PointContext &m_context;
    std::unique_ptr<PositionConverter> m_positions;
    CoordinateImport m_import;
    ImportPlan m_plan;
    bool m_isOpen = false;
    int m_stored = 0;

    CEditEx *m_file;
    CComboEx *m_format;
    CComboEx *m_order;
    CComboEx *m_unit;
    CComboEx *m_separator;
    CComboEx *m_role;
    SwitchBtn *m_replaces;
    SwitchBtn *m_writesRecords;
    ValueCard *m_counts;
    QLabel *m_remark;
    QLabel *m_firstHeading;
    ValueCard *m_first;
    QLabel *m_middle;
};
