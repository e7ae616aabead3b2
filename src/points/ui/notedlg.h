#pragma once

#include "job/points/sound.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class PointFiles;
class SwitchBtn;

/// The written note, the voice note and the photo of a point. Recordings and photos are changed at once.
class CNoteDlg : public CXGDialog {
public:
    struct Note {
        QString text;
        bool isKept = false; // whether the next points get this note, too
    };
    CNoteDlg(const QString &pointName, const Note &note, const PointFiles &files, QWidget *parent = nullptr,
        AudioDevices &devices = AudioDevices::system());

    /// Shows buttons for the photo. To be called on devices whose camera program saves pictures under the names of the
    /// points.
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
