#pragma once

#include <functional>
#include <string>

struct fcurve;

// Where the dialog of values isn't installed, nobody can make lists of their text (VN_cusParseDataString). This is the text with
// its curves as `work` leaves them.
std::string vn_textWithCurves(const char *text, const std::function<void(fcurve *)> &work);
