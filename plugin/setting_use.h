#pragma once

#include <string>

struct LumacastSettings;

// Returns why this setting is invalid or has no effect with the others as they are, or "" if it changes pictures.
std::string whySettingIsUseless(const LumacastSettings &settings, const std::string &key);
