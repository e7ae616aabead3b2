#include "uikit/filemodel.h"

#include "foundation/text.h"
#include "text_uikit.h"
#include "uikit/filechoice.h"

void FileModel::setColumns(bool hasSize, bool hasDate)
{
    beginResetModel();
    m_columns = {Name};
    if (hasSize)
        m_columns << Size;
    if (hasDate)
        m_columns << Date;
    endResetModel();
}

void FileModel::setFolder(const QString &folder, const QString &patternList)
{
    beginResetModel();
    m_files = filechoice::filesIn(folder, patternList);
    endResetModel();
}

QVariant FileModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid() || role != Qt::DisplayRole)
        return {};
    const QFileInfo &file = m_files[index.row()];
    switch (m_columns[index.column()]) {
    case Name:
        return file.fileName();
    case Size:
        return filechoice::sizeText(file.size());
    case Date:
        return filechoice::dateText(file.lastModified());
    }
    return {};
}

QVariant FileModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return {};
    const Column column = m_columns.value(section);
    return CLoadStr(column == Name ? text::FileNameColumn
            : column == Size       ? text::FileSizeColumn
                                   : text::FileDateColumn);
}
