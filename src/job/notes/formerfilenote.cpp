#include "job/notes/formerfilenote.h"

static constexpr QByteArrayView formerBeginning("--Former,"), joinedBeginning("--Joined,");

QByteArray formerFileNote(const QString &fileName) { return formerBeginning.toByteArray() + fileName.toUtf8(); }
QByteArray joinedFileNote(const QString &fileName) { return joinedBeginning.toByteArray() + fileName.toUtf8(); }

bool isFormerFileNote(QByteArrayView record) { return record.startsWith(formerBeginning) || isJoinedFileNote(record); }

bool isJoinedFileNote(QByteArrayView record) { return record.startsWith(joinedBeginning); }

std::optional<QString> readFormerFile(const QString &record)
{
    static_assert(formerBeginning.size() == joinedBeginning.size());
    return isFormerFileNote(record.toUtf8()) ? std::optional(record.sliced(formerBeginning.size())) : std::nullopt;
}
