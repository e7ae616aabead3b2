#pragma once

#include "gnss/ui/base/basedialogs.h"
#include "gnss/ui/gnssinstrument.h"
#include "gnss/ui/measure/gnssmodes.h"
#include "instrument/ui/instrumentkindentry.h"

class IniStore;
class InstrumentTools;
struct Workbench;

/// Connects GNSS with the program: the receiver and its settings, its entries in the choice of instruments, and its
/// measuring modes.
class GnssTools : public QObject, public GnssHost {
    Q_OBJECT
public:
    /// Borrows both objects, which must outlive this one.
    GnssTools(Workbench &bench, InstrumentTools &instruments);
    ~GnssTools() override;

    G2 &gnss() { return m_gnss; }
    GnssContext &context() { return m_context; }

    // GnssHost
    bool ApplyProjectSystem() override;
    std::shared_ptr<const ProjectConverter> Converter() const override;
    const LocalTransformation &Localization() const override;
    const CSurveyUtility &Units() const override;
    const CogoScale &Scale() const override;
    QString GetNextPointId() const override;
    QString GetTopoDescription() const override;
    bool ConfirmPlace(double latitude, double longitude) override;
    void WriteLine(const QString &note) override;
    void SaveSettings() override;
    void PlaySoundEvent(int event) override;

private:
    void buildContext();
    void watchReceiver();
    void readSettings(IniStore &settings);
    void writeSettings(IniStore &settings);
    void takeSettings();
    void takePlaces();
    void offerKind(InstrumentKind kind, int caption, const QString &icon);
    void offerProfiles(InstrumentKindEntry &offer);
    void projectOpened(bool isNew);
    bool hasEllipsoidalHeights() const;
    std::vector<CObservationToolbar::Page> readoutPages() const;
    void tell(const QString &title, const QString &notice, bool isAboutLink);
    void showNotices();
    bool enterName(Pnt &point);

    Workbench &m_bench;
    InstrumentTools &m_tools;
    G2 m_gnss{*this};
    BaseDialogs m_baseDialogs;
    BaseController m_base;
    GnssContext m_context{m_gnss, *this, m_base};
    GnssInstrument m_instrument{m_context};
    GnssModes m_modes;
    std::vector<InstrumentKind> m_kinds;

    // Title, text and isAboutLink of the messages that wait to be shown.
    QList<std::tuple<QString, QString, bool>> m_notices;
};

void installGnssTools(Workbench &bench, InstrumentTools &instruments);
