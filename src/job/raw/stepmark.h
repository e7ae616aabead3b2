#pragma once

#include <QString>

#include <optional>

/// Remembers beside the raw data file from where on its records belong to a step that is not finished yet. The file
/// exists while a project is open: finding it when opening means that the program did not end in an orderly way.
class StepMark {
public:
    StepMark() = default;
    ~StepMark();
    StepMark(const StepMark &) = delete;
    StepMark &operator=(const StepMark &) = delete;

    /// Where the records in doubt begin, when the last session was cut off.
    static std::optional<qint64> leftBehind(const QString &path);

    /// Without a writable folder there is no mark, and nothing that could need one.
    void open(const QString &path);
    void begin(qint64 position) { write(position + 1); }
    void end() { write(0); }
    /// The end of an orderly session.
    void remove();

private:
    void write(qint64 value);

    QString m_path;
    int m_file = -1;
};
