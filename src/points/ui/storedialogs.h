#pragma once

#include "project/storecourse.h"

struct PointDesk;

/// Asks the surveyor by boxes with this title.
class StoreDialogs : public StoreQuestions {
public:
    /// The desk is borrowed.
    StoreDialogs(PointDesk &desk, const QString &title) : m_desk(desk), m_title(title) { }
    void setTitle(const QString &title) { m_title = title; }
    /// Leads to the field that has to be changed. Without it the surveyor is only told.
    std::function<void(Field)> leadTo;

    void refuse(Field field, const QString &why) override;
    bool allowsLetters(const QString &question) override;
    TakenName settleTakenName(const QString &question, const QString &freeName) override;
    /// A code that nobody knows is a typing mistake or a new one: the surveyor may add it to the list.
    bool isCodeMeant(const QString &code) override;
    void tellCorrected(const std::optional<Failure> &failure) override;

private:
    PointDesk &m_desk;
    QString m_title;
};
