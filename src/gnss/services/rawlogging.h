#pragma once

#include "gnss/g2.h"

/// Raw data logging in the receiver, as the surveyor controls it. The tasks are for whoever can wait for them.
class RawLogging {
public:
    enum Format { OwnFormat = 1, Rinex2 = 2, Rinex3 = 4 };

    explicit RawLogging(G2 &gnss) : m_gnss(gnss), m_model(gnss.Config.Model), m_kept(gnss.Config.Profile.RawLogging) { }

    int format = OwnFormat;
    ChoiceList rates() const;
    ChoiceList formats() const; // empty when there is only the receiver's own

    /// After an action the receiver gets a second to settle.
    G2Task readState(bool isAfterAction);
    struct Controls {
        bool isLogging = false;
        QString name = {};
        bool mayToggle = true;
        bool mayName = true;
        bool mayChooseRate = true;
        bool mayList = true;
        bool mayFormat = true;
    };
    /// By what readState has found; the format follows a running log that tells its own.
    Controls UpdateLoggingState();
    /// Nothing when the receiver cannot start by itself.
    std::optional<bool> autoStart() const { return m_found->autoStart; }

    struct NameProblem {
        QString text;
        qsizetype faultyCharacter = -1;
    };
    std::optional<NameProblem> ValidateLogName(const QString &name) const;
    /// Among the files that were listed last.
    bool isNameTaken(const QString &name) const;
    bool isTooSlowForTagging(int rate) const;

    G2Task start(const QString &name, int rate) const;
    G2Task stop(const QString &name) const;
    /// After one of these has succeeded, for receivers that do not tell their state.
    void remember(bool isLogging, const QString &name);

    static G2Task setAutoStart(bool on);
    static G2Task listFiles();
    /// Both are refused for the running log, and while it is not known which one that is. "*" stands for all.
    G2Task deleteFiles(const QString &name) const;
    G2Task formatStorage() const;

private:
    struct Found {
        bool isAnswered = false;
        QString name;
        std::optional<bool> autoStart;
    };
    G2Task unlessRunning(G2Task task, const QString &name) const;

    G2 &m_gnss;
    const ReceiverModelRecord &m_model;
    structRawLoggingG2 &m_kept;
    std::shared_ptr<Found> m_found = std::make_shared<Found>(); // the driver's thread fills it during readState
};

/// Name, size, date and time of a logged file; what the receiver does not know is empty.
QStringList logFileTexts(const G2DataFile &file);
