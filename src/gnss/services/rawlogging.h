#pragma once

#include "gnss/g2.h"

/// Raw data logging in the receiver, as the surveyor controls it. The caller runs the returned tasks.
class RawLogging {
public:
    enum Format { OwnFormat = 1, Rinex2 = 2, Rinex3 = 4 };

    explicit RawLogging(G2 &gnss) : m_gnss(gnss), m_model(gnss.Config.Model), m_kept(gnss.Config.Profile.RawLogging) { }

    int format = OwnFormat;
    ChoiceList rates() const;
    ChoiceList formats() const; // empty if there is only the receiver's own format

    /// Reads the logging state for UpdateLoggingState(). After an action, waits a second first, until the receiver has
    /// settled.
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
    /// Returns what the dialog shows and enables, from the state that readState() found. Changes `format` if a running
    /// log reports that it is RINEX.
    Controls UpdateLoggingState();
    /// Returns whether the receiver starts logging by itself; nullopt if it cannot, or did not answer.
    std::optional<bool> autoStart() const { return m_found->autoStart; }

    struct NameProblem {
        QString text;
        qsizetype faultyCharacter = -1;
    };
    std::optional<NameProblem> ValidateLogName(const QString &name) const;
    /// Returns whether the last list of files that was read has this name, ignoring case and extension.
    bool isNameTaken(const QString &name) const;
    bool isTooSlowForTagging(int rate) const;

    G2Task start(const QString &name, int rate) const;
    G2Task stop(const QString &name) const;
    /// Keeps the logging state in the profile for receivers that do not report it. Call after start() or stop() has
    /// succeeded.
    void remember(bool isLogging, const QString &name);

    static G2Task setAutoStart(bool on);
    static G2Task listFiles();
    /// Deletes one log, or all if `name` is "*". This task and formatStorage() fail if they would destroy the running
    /// log, or if the receiver does not report which log is running.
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
    /// The task of readState() fills it on the driver's thread.
    std::shared_ptr<Found> m_found = std::make_shared<Found>();
};

/// Returns the name, size, date and time of a log file. What the receiver does not report is empty.
QStringList logFileTexts(const G2DataFile &file);
