#pragma once

#include <string>

// A sentence for each module of image formats that VN_ImageInit couldn't load, with the library that it lacks; "" none
const std::string &VN_lostImageModules();
