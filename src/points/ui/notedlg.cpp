#include "points/ui/notedlg.h"

#include "foundation/text.h"
#include "job/points/pointfieldsize.h"
#include "job/points/pointfiles.h"
#include "text_answers.h"
#include "text_job_ui.h"
#include "text_notes.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/fullfield.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

CNoteDlg::CNoteDlg(
    const QString &pointName, const Note &note, const PointFiles &files, QWidget *parent, AudioDevices &devices)
    : CXGDialog(parent),
      m_photoPath(files.photo(pointName)),
      m_sound(files.voiceNote(pointName), devices)
{
    constexpr int maxNoteLength = pointfieldsize::note - pointfieldsize::blank; // a longer imported note is not cut
    SetTitle(CLoadStr(text::NoteOfPoint));
    SetSubtitle(pointName);
    SetOkButton(CLoadStr(text::AnswerUse));
    SetHelpPage(QStringLiteral("notes.htm"));
    m_text = form()->addText(CLoadStr(text::NoteLabel), note.text);
    m_text->setMaxLength(std::max(maxNoteLength, int(note.text.size())));
    setMaxBytes(*m_text, maxNoteLength);
    m_isKept = form()->addSwitch(CLoadStr(text::NoteKept), note.isKept);
    form()->addHeading(CLoadStr(text::VoiceTitle));
    m_voice = form()->addButtons({{CLoadStr(text::VoiceRecord), "mic"}, {CLoadStr(text::VoicePlay), "play-fill"},
        {CLoadStr(text::VoiceStop), "stop-fill"}, {CLoadStr(text::VoiceDelete), "trash"}});
    m_voice[RecordButton]->setCheckable(true);
    connect(m_voice[RecordButton], &CBtn::clicked, this, &CNoteDlg::OnRecord);
    connect(m_voice[PlayButton], &CBtn::clicked, this, [this] { finishAction(m_sound.Play()); });
    connect(m_voice[StopButton], &CBtn::clicked, this, [this] { finishAction(m_sound.StopPlayback()); });
    connect(m_voice[DeleteButton], &CBtn::clicked, this, &CNoteDlg::OnDeleteVoiceNote);
    m_sound.played = [this] { UpdateButtons(); };
    UpdateButtons();
}

void CNoteDlg::showPhotoButtons()
{
    m_photo = form()->addButtons({{CLoadStr(text::PhotoTake), "camera"}, {CLoadStr(text::PhotoDelete), "trash"}});
    connect(m_photo.first(), &CBtn::clicked, this, &CNoteDlg::UpdateButtons);
    connect(m_photo.last(), &CBtn::clicked, this, &CNoteDlg::OnDeletePhoto);
    UpdateButtons();
}

CNoteDlg::Note CNoteDlg::note() const { return {m_text->text().trimmed(), m_isKept->isChecked()}; }

int CNoteDlg::DoModal()
{
    const int result = CXGDialog::DoModal();
    finishAction(m_sound.StopPlayback());
    return result;
}

void CNoteDlg::OnRecord() { finishAction(m_sound.isRecording() ? m_sound.StopPlayback() : m_sound.Record()); }

void CNoteDlg::OnDeleteVoiceNote()
{
    if (CPrompt(CLoadStr(text::VoiceTitle))
            .confirmDestructive(CLoadStr(text::VoiceDeleteQuestion), text::AnswerDelete, text::AnswerKeep))
        m_sound.DeleteNote();
    UpdateButtons();
}

void CNoteDlg::OnDeletePhoto()
{
    if (CPrompt(title()).confirmDestructive(CLoadStr(text::PhotoDeleteQuestion), text::AnswerDelete, text::AnswerKeep))
        QFile::remove(m_photoPath);
    UpdateButtons();
}

void CNoteDlg::finishAction(const std::optional<Failure> &failure)
{
    UpdateButtons();
    if (failure)
        CPrompt(CLoadStr(text::VoiceTitle)).ShowMessage(failure->text);
}

void CNoteDlg::UpdateButtons()
{
    const bool exists = m_sound.NoteExists();
    m_voice[RecordButton]->setChecked(m_sound.isRecording());
    m_voice[RecordButton]->setEnabled(!exists);
    m_voice[PlayButton]->setEnabled(exists);
    m_voice[StopButton]->setEnabled(m_sound.isBusy());
    m_voice[DeleteButton]->setEnabled(exists);
    if (m_photo.isEmpty())
        return;
    m_photo.first()->setEnabled(!QFile::exists(m_photoPath));
    m_photo.last()->setEnabled(QFile::exists(m_photoPath));
}
