#pragma once

class AlignmentGeometry;
class CrossSects;
class Profile;

// The office numbers a road anew, or lets it begin elsewhere: then its places have other stations. What was typed by
// stations belongs to the places.

/// From the internal station that a place had on the former line to the one that it has now. 0 where the road has been
/// moved as a whole: its heights went along.
double stationsMovedBy(const AlignmentGeometry &former, const AlignmentGeometry &now);

/// The line runs as before, but the other way.
bool isTurnedRound(const AlignmentGeometry &former, const AlignmentGeometry &now);

void moveStations(Profile &profile, double by);
void moveStations(CrossSects &sections, double by);
