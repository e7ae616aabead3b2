#pragma once

class CgPointQM;
class CSurveyUtility;

/// Neither a geoid nor a site fit has made an elevation of the height that a receiver measured.
bool isEllipsoidal(double elevation, double heightMetres, const CSurveyUtility &units);
bool isEllipsoidal(const CgPointQM &point, const CSurveyUtility &units);
