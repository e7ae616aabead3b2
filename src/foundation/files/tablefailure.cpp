#include "foundation/files/tablefailure.h"

#include "text_foundation.h"

#include <QFileInfo>

static int textOf(TableError error)
{
    switch (error) {
    case TableError::Missing:
        return text::TableMissing;
    case TableError::Exists:
        return text::TableExists;
    case TableError::InUse:
        return text::TableInUse;
    case TableError::NoAccess:
        return text::TableNoAccess;
    case TableError::NotATable:
        return text::TableDamaged;
    case TableError::DuplicateKey:
        return text::TableDuplicate;
    case TableError::WriteFailed:
        return text::FileNotSaved;
    case TableError::FileUnavailable:
        return text::FileOutOfReach;
    case TableError::ReplacedByOthers:
        return text::FileIsAnother;
    default:
        return text::TableNotRead;
    }
}

std::optional<Failure> tableFailure(TableError error, const QString &path)
{
    if (error == TableError::None)
        return std::nullopt;
    return Failure{CLoadStr(textOf(error)).arg(QFileInfo(path).fileName())};
}
