#include "uikit/ui/controls/fullfield.h"

#include "foundation/text.h"
#include "text_fields.h"
#include "uikit/ui/controls/passingnotice.h"

#include <QLineEdit>
#include <QValidator>

namespace {

class Room : public QValidator {
public:
    Room(int bytes, QObject *parent) : QValidator(parent), m_bytes(bytes) { }
    State validate(QString &text, int &) const override
    {
        return text.toUtf8().size() <= m_bytes ? Acceptable : Invalid;
    }

private:
    const int m_bytes;
};

} // namespace

void notifyWhenFull(QLineEdit &field)
{
    QObject::connect(&field, &QLineEdit::inputRejected, &field, [&field] {
        if (field.text().size() >= field.maxLength())
            showFieldFullNotice(field.maxLength());
        else if (field.validator())
            PassingNotice::showText(CLoadStr(text::FieldHasNoRoom), PassingNotice::Caution);
    });
}

void showFieldFullNotice(int longest)
{
    PassingNotice::showText(CLoadStr(text::FieldIsFull).arg(longest), PassingNotice::Caution);
}

void setMaxBytes(QLineEdit &field, int bytes) { field.setValidator(new Room(bytes, &field)); }
