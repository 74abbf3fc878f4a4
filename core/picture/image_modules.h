#pragma once

#include <string>

// One sentence for each module of image formats that couldn't be loaded, which names the missing library; "" if none
const std::string &VN_lostImageModules();
