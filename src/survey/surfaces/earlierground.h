#pragma once

#include <QHash>
#include <QSet>
#include <QStringList>

#include <compare>
#include <map>
#include <vector>

class CgPoint;
class CQuillmarkDoc;
class ProjectCoding;
class StakingListQM;

/// Which points the surface was made of until the surveyor chose others. What was staked on it still goes by these, as
/// they lie now, and by those that a revised design has since.
class EarlierGround {
public:
    /// The present one.
    EarlierGround(CQuillmarkDoc &project, ProjectCoding &coding);
    /// As the project keeps it.
    explicit EarlierGround(const QString &text);
    QString text() const;

    bool includes(const CgPoint &point, StakingListQM &list) const;
    void rename(const QHash<QString, QString> &newNames);

private:
    struct Name {
        explicit Name(const QString &name);
        std::strong_ordering operator<=>(const Name &) const = default;

        QString stem;
        int number = -1;
    };
    using Run = std::pair<int, bool>; // its last number, and whether these points are in
    using Runs = std::map<Name, Run>; // by the first name: a list from the office may have very many
    Runs::const_iterator runOf(const Name &name) const;

    QSet<QString> m_codes; // see kindOf()
    Runs m_named; // points that their codes don't tell of
};

/// Those that the project keeps, the last one first.
std::vector<EarlierGround> earlierGrounds(const QString &text);
/// That text once the surveyor chooses others than `present`.
QString withEarlierGround(const QString &text, const EarlierGround &present);
/// That text after points got other names, by their old ones.
QString withRenamedInGrounds(const QString &text, const QHash<QString, QString> &newNames);
