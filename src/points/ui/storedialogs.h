#pragma once

#include "project/storecontroller.h"

struct PointContext;

/// Asks the surveyor in message boxes with this title.
class StoreDialogs : public StoreQuestions {
public:
    /// Borrows `context`.
    StoreDialogs(PointContext &context, const QString &title) : m_context(context), m_title(title) { }
    void setTitle(const QString &title) { m_title = title; }
    /// Moves the focus to the field that has to be changed. If it is not set, the surveyor is only told.
    std::function<void(Field)> focusField;

    void refuse(Field field, const QString &why) override;
    bool allowsLetters(const QString &question) override;
    TakenName askAboutTakenName(const QString &question, const QString &freeName) override;
    /// An unknown code may be a typing mistake or a new code, so the surveyor can add it to the list.
    bool confirmUnknownCode(const QString &code) override;
    void showCorrected(const std::optional<Failure> &failure) override;

private:
    PointContext &m_context;
    QString m_title;
};
