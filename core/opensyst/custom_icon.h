#pragma once

#include <stddef.h>
#include <stdint.h>

struct VN_CustomHeader;
struct VN_CustomHeaderOld;
struct __VN_Model;

// The icon of a custom effect that stays in the scene: a model whose user data keep the effect's name and values in the
// file.

// FIXED, big-endian, 176 bytes: block "CUSA" of the icon model's user data; beside it "CUSB"
// script, "CUSC" keys or "CUSD" curves
struct VN_CustomHeader {
    int32_t version;  // = 2
    int32_t position; // in the module's list of the scene
    char effectName[40];
    int32_t scriptSize, dataSize; // bytes of CUSB; of CUSC or CUSD
    char moduleName[120];
};
static_assert(offsetof(VN_CustomHeader, effectName) == 8 && offsetof(VN_CustomHeader, scriptSize) == 48);
static_assert(offsetof(VN_CustomHeader, moduleName) == 56 && sizeof(VN_CustomHeader) == 176);

struct VN_CustomHeaderOld {
    int32_t version;
    char effectName[40];
};

void VN_cusAddUserData(__VN_Model *icon); // blocks CUSA to CUSD, before the model is written

// 2 was there, -1 failed; models: its inputs
int VN_cusCreateRelations(__VN_Model *icon, int count, __VN_Model **models);
void VN_cusSceneRead(); // for all icons of the current scene that have no instance, without inputs

// Copies of icons get effects of their own, which work on the same models. Both are whole branches, or single models
void VN_cusCopyEffects(__VN_Model *branch, __VN_Model *copies);
const char *VN_cusGetRelName(__VN_Model *icon); // the effect's name, or null
int VN_cusIconSetSerialId(int icon);            // one serial number an icon during a load; -1 no memory
void VN_cusIconClearSerialIdTable();            // at the end of the relations
