#pragma once

#include "job/points/pointstore.h"
#include "points/ui/pointcontext.h"
#include "points/ui/storedialogs.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class ButtonGrid;
class CBtn;
class CEditEx;
class CodeChoice;
class QLabel;
class ValueCard;

/// The dialog through which nearly every point passes before it is stored: measured, computed or typed.
///     CDlgEditPnts dialog(context);
///     dialog.writeRecords = writeSideshot;
///     if (dialog.DoModal(point, PointOrigin::measured(PointOrigin::OnGround), 0, &shot) == CXGDialog::Ok) ...
class CDlgEditPnts : public CXGDialog {
    Q_OBJECT
public:
    /// Borrows `context`.
    explicit CDlgEditPnts(PointContext &context, QWidget *parent = nullptr);

    /// Returns Ok if the point was stored or, depending on the flags, only entered; `record` then holds it. After
    /// Cancel, `record`, `observation` and `position` are unchanged. `flags` are those of PointEntry.
    int DoModal(Pnt &record, const PointOrigin &origin, int flags = 0, Shot *observation = nullptr,
        GnssPointRecord *position = nullptr, const QString &title = {});
    /// Lets the surveyor type and store one point after the other until he cancels. Returns the number of stored
    /// points.
    int StoreManualPoint(const QString &title = {});

    // To be set before a run
    bool isNewPoint = true; // false to edit a stored point
    bool mayRename = false; // whether the surveyor may rename a stored point
    /// Writes the raw records that are stored together with the point. It is not needed for a point that is only typed.
    PointEntry::Records writeRecords;

    /// Returns why a typed antenna height, in metres, is refused, or nullopt if it is valid.
    std::function<std::optional<Failure>(double metres)> checkAntennaHeight;
    /// Called when another antenna height was typed. Returns by how much that raises the point, in metres.
    std::function<double(double metres)> setAntennaHeight;

    /// Returns the observation with the target height that was typed, for use in writeRecords.
    const std::optional<Shot> &observation() const { return m_shot; }

    // To be read after a run
    bool isSideshot = true; // false if the second button was used to store, for example as a traverse point
    int storedCount = 0;
    QString lastStoredName() const { return m_lastStored; }
    /// Returns nullptr if nothing was stored.
    CgPointQM *storedPoint() const { return m_context.points.FindPoint(m_storedName); }
    bool hasOpenEdit() const override;

protected:
    void OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;
    void OnCommand(int command) override;
    bool PreTranslateMessage(QKeyEvent *key) override;

private:
    using CXGDialog::DoModal;

    void makeForm();
    void makeButtons();
    void setButtons();
    void setControls();
    void showPoint();
    bool hasEllipsoidalHeight() const;
    void showPlace();
    void showTexts();
    QString nameOfAttributes() const;
    void showMissingAttributes();
    void showFigureCommand();
    bool hasHeight() const;
    void heightTyped();
    void observe(double targetHeight);
    void moveAntenna(double heightMetres);
    bool readCoordinates();
    bool readHeight();

    void accept();
    GnssPosition positionInProject() const;
    void refuse(QWidget *field, const QString &text);

    void chooseCode();
    void editNote();
    void editAdvanced();
    void showMeasurement();
    void showMeasuredHeight();
    void correctHeight();

    PointContext &m_context;
    StoreDialogs m_dialogs;
    StoreController m_controller;
    int m_flags = 0;
    std::optional<Shot> m_shot;
    std::optional<GnssPointRecord> m_position;
    QString m_storedName; // name of the point that this run has stored; empty if none
    QString m_lastStored;

    CEditEx *m_name;
    CEditEx *m_code;
    std::array<CEditEx *, 3> m_coordinates;
    ValueCard *m_place;
    QLabel *m_placeNote;
    CEditEx *m_height;
    CBtn *m_measuredHeight; // shown for a stored point
    ButtonGrid *m_figures;
    std::array<CBtn *, 3> m_commands;
    QLabel *m_line;
    ButtonGrid *m_more;
    CBtn *m_codeList;
    CBtn *m_note;
    CBtn *m_attributes;
    CBtn *m_advanced;
    CBtn *m_measurement;
    CodeChoice *m_choice;
};
