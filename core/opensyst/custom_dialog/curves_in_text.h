#pragma once

#include <functional>
#include <string>

struct fcurve;

// Calls work for each curve in a text of values, and returns the text with the changed curves. For effects and shaders
// that aren't installed: without their dialog, VN_cusParseDataString can't read the text.
std::string vn_textWithCurves(const char *text, const std::function<void(fcurve *)> &work);
