#pragma once

#include "job/points/sound.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class PointFiles;
class SwitchBtn;

/// The written and the spoken note of a point, and its photo. The files are changed at once.
class CNoteDlg : public CXGDialog {
public:
    struct Note {
        QString text;
        bool isKept = false; // for the next points too
    };
    CNoteDlg(const QString &pointName, const Note &note, const PointFiles &files, QWidget *parent = nullptr,
        AudioDevices &devices = AudioDevices::system());

    /// For a device with a camera program, which leaves its pictures under the points' names.
    void showPhotoButtons();
    Note note() const;
    int DoModal() override;

private:
    void OnRecord();
    void OnDeleteVoiceNote();
    void OnDeletePhoto();
    void finishAction(const std::optional<Failure> &failure);
    void UpdateButtons();

    const QString m_photoPath;
    CSound m_sound;
    CEditEx *m_text;
    SwitchBtn *m_isKept;
    enum { RecordButton, PlayButton, StopButton, DeleteButton };
    QList<CBtn *> m_voice;
    QList<CBtn *> m_photo;
};
