#pragma once

#include <string>

struct LumacastSettings;

// Why this setting matters to no picture of the built-in renderer, as the others are; empty: it does.
std::string whySettingIsUseless(const LumacastSettings &settings, const std::string &key);
