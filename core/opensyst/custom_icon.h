#pragma once

#include <stddef.h>
#include <stdint.h>

#include <string>
#include <vector>

struct VN_CustomHeader;
struct VN_CustomHeaderOld;
struct VN_CustomDsoData;
struct __VN_CustomStatus;
struct __VN_Model;
struct custom_effect_list_struct;

// The icon of a custom effect that stays in the scene: a model whose user data keep the effect's name and values in the
// file.

// FIXED, big-endian, 176 bytes: block "CUSA" of the icon model's user data; beside it "CUSB"
// script, "CUSD" curves, and "CUSC" a program's keys
struct VN_CustomHeader {
    int32_t version;  // = 2
    int32_t position; // in the module's list of the scene
    char effectName[40];
    int32_t scriptSize, dataSize; // bytes of CUSB; of CUSC, or of a shared object's CUSD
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
void vn_cusRestoreWaiting(); // those that exchange whole scenes, once none is being loaded
void VN_cusSceneRead();      // for all icons of the current scene that have no instance, without inputs

// Copies of icons get effects of their own, which work on the same models. Both are whole branches, or single models
void VN_cusCopyEffects(__VN_Model *branch, __VN_Model *copies);

// What undo keeps of an icon's effect, which ends when its icon is deleted. Programs begin anew with it
class vn_KeptEffect
{
  public:
    explicit vn_KeptEffect(__VN_Model *ownIcon);
    ~vn_KeptEffect();
    vn_KeptEffect(const vn_KeptEffect &) = delete;
    void
    restore(); // once the icon is there again, and what the effect works on; several in the order of their places
    int place() const { return position; }

  private:
    bool restoreElements(custom_effect_list_struct *effect);

    __VN_Model *icon;
    __VN_CustomStatus *module = nullptr; // null: the icon has no effect
    std::string name;
    int position = 0; // among the instances of its module
    bool isDisabled = false;
    std::string settings;
    VN_CustomDsoData *elements = nullptr; // of a shared object; owned
    std::vector<__VN_Model *> inputs;     // of a program
};

const char *VN_cusGetRelName(__VN_Model *icon); // the effect's name, or null
int VN_cusIconSetSerialId(int icon);            // one serial number an icon during a load; -1 no memory
void VN_cusIconClearSerialIdTable();            // at the end of the relations
