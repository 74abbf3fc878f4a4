#pragma once

#include <string>

struct LumacastSettings;

// Returns why this setting has no effect on pictures with the current settings, or "" if it has one.
std::string whySettingIsUseless(const LumacastSettings &settings, const std::string &key);
