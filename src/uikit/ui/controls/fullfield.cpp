#include "uikit/ui/controls/fullfield.h"

#include "foundation/text.h"
#include "text_fields.h"
#include "uikit/ui/controls/passingnotice.h"

#include <QLineEdit>

void tellWhenFull(QLineEdit &field)
{
    QObject::connect(&field, &QLineEdit::inputRejected, &field, [&field] {
        if (field.text().size() >= field.maxLength())
            tellFull(field.maxLength());
    });
}

void tellFull(int longest) { PassingNotice::say(CLoadStr(text::FieldIsFull).arg(longest), PassingNotice::Caution); }
