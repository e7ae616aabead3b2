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
class GroundRule;
class StakingListQM;

/// Such as ".heap" for measured points and "+slab" for those of a design. Computed ones, and typed ones without a code,
/// may be anything: they are empty, and known by their names.
QString groundKind(const CgPoint &point, StakingListQM &list);
inline constexpr QChar measuredKind(u'.');
/// Whether the present surface takes in what comes of that kind.
bool isInGround(const QString &kind, const GroundRule &rule);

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
    bool includes(const QString &kind) const { return m_codes.contains(kind); }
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

    QSet<QString> m_codes; // see groundKind()
    Runs m_named; // points that their codes don't tell of
};

/// Those that the project keeps, the last one first.
std::vector<EarlierGround> earlierGrounds(const QString &text);
/// That text once the surveyor chooses others than `present`.
QString withEarlierGround(const QString &text, const EarlierGround &present);
/// That text after points got other names, by their old ones.
QString withRenamedInGrounds(const QString &text, const QHash<QString, QString> &newNames);
