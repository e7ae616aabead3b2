#pragma once

#include "project/storecontroller.h"

struct PointContext;

/// Asks the surveyor by boxes with this title.
class StoreDialogs : public StoreQuestions {
public:
    /// The desk is borrowed.
    StoreDialogs(PointContext &context, const QString &title) : m_context(context), m_title(title) { }
    void setTitle(const QString &title) { m_title = title; }
    /// Leads to the field that has to be changed. Without it the surveyor is only told.
    std::function<void(Field)> focusField;

    void refuse(Field field, const QString &why) override;
    bool allowsLetters(const QString &question) override;
    TakenName askAboutTakenName(const QString &question, const QString &freeName) override;
    /// A code that nobody knows is a typing mistake or a new one: the surveyor may add it to the list.
    bool confirmUnknownCode(const QString &code) override;
    void showCorrected(const std::optional<Failure> &failure) override;

private:
    PointContext &m_context;
    QString m_title;
};
