#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/mrTrans/shader.h"
#include "core/opensyst/custom_dialog.h"

// Shaders without files: their descriptions and dialogs stand in here for those of the program, which don't exist yet.
// Take a stand-in out when the real function lands.
struct SampleShaders {
    std::map<std::string, int> types;       // declared type of each symbol, as in VN_ShaderTokenKind
    std::vector<custom_value_struct> items; // of every shader's dialog
    std::string fields;                     // declared for element arrays
    int living = 0;
};

extern SampleShaders sampleShaders;

custom_value_struct sampleItem(const char *name, int type);
