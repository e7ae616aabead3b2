#pragma once

#include "crew.h"

namespace week {

// Each morning ends with the program killed, and the afternoon continues from there.
void mondayMorning(Crew &crew);
void mondayAfternoon(Crew &crew);
void tuesdayMorning(Crew &crew);
void tuesdayAfternoon(Crew &crew);
void wednesdayMorning(Crew &crew);
void wednesdayAfternoon(Crew &crew);
void thursdayMorning(Crew &crew);
void thursdayAfternoon(Crew &crew);
void fridayMorning(Crew &crew);
void fridayAfternoon(Crew &crew);
/// The point table is lost and rebuilt.
void saturday(Crew &crew);

// The second week.
void houseDay(Crew &crew);
void resectionDay(Crew &crew);
void renamingDay(Crew &crew);
void otherHandheldDay(Crew &crew);
void lostTable(Crew &crew);

} // namespace week
