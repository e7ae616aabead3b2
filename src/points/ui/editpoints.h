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

/// Through this dialog nearly every point passes before it is stored: measured, computed or typed.
///     CDlgEditPnts dialog(context);
///     dialog.writeRecords = [&](RawWriter &records, const Pnt &point) { records.WriteSideshot(station, point, shot);
///     }; if (dialog.DoModal(point, PointOrigin::measured(PointOrigin::OnGround), 0, &shot) == CXGDialog::Ok) ...
class CDlgEditPnts : public CXGDialog {
    Q_OBJECT
public:
    /// The desk is borrowed.
    explicit CDlgEditPnts(PointContext &context, QWidget *parent = nullptr);

    /// Ok when the point was stored (or, by its flags, only entered); the record then holds it. On Cancel record,
    /// observation and position are as they were. The flags are those of PointEntry.
    int DoModal(Pnt &record, const PointOrigin &origin, int flags = 0, Shot *observation = nullptr,
        GnssPointRecord *position = nullptr, const QString &title = {});
    /// Point after point typed by the surveyor until he has no more. Answers how many were stored.
    int StoreManualPoint(const QString &title = {});

    // Set before a run
    bool isNewPoint = true; // else a stored one is edited
    bool mayRename = false; // a stored point gets the name that was typed
    /// Words the raw records of the point to store, unless it is only typed. They are written together with it.
    PointEntry::Records writeRecords;

    /// Why a typed antenna height, in metres, is refused.
    std::function<std::optional<Failure>(double metres)> checkAntennaHeight;
    /// Another antenna height was typed. Returns by how much that lifts the point, in metres.
    std::function<double(double metres)> setAntennaHeight;

    /// For writeRecords: the observation with the target height as it was typed.
    const std::optional<Shot> &observation() const { return m_shot; }

    // Read after a run
    bool isSideshot = true; // false: the second way to store was chosen, such as a traverse point
    int storedCount = 0;
    QString lastStoredName() const { return m_lastStored; }
    /// None when nothing was stored.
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
    QString m_storedName; // in this run
    QString m_lastStored;

    CEditEx *m_name;
    CEditEx *m_code;
    std::array<CEditEx *, 3> m_coordinates;
    ValueCard *m_place;
    QLabel *m_placeNote;
    CEditEx *m_height;
    CBtn *m_measuredHeight; // of a stored point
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
