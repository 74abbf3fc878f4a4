#pragma once

#include <stddef.h>
#include <stdint.h>

#include <string>
#include <vector>

class vn_CopiedTogether;
struct VN_CustomHeader;
struct VN_CustomHeaderOld;
struct VN_CustomDsoData;
struct __VN_CustomStatus;
struct __VN_Model;
struct custom_effect_list_struct;

// The icon of a custom effect that stays in the scene: a model whose user data hold the effect's name and values when
// the scene is saved.

// The block "CUSA" in the icon's user data: 176 bytes, big-endian. Don't change it, as it is in files. Beside it are
// "CUSB" with the script, "CUSD" with the curves and "CUSC" with the keys of a program.
struct VN_CustomHeader {
    int32_t version;  // = 2
    int32_t position; // index among the module's effects in the scene
    char effectName[40];
    int32_t scriptSize, dataSize; // in bytes: of CUSB; of CUSC, or of CUSD for shared objects
    char moduleName[120];
};
static_assert(offsetof(VN_CustomHeader, effectName) == 8 && offsetof(VN_CustomHeader, scriptSize) == 48);
static_assert(offsetof(VN_CustomHeader, moduleName) == 56 && sizeof(VN_CustomHeader) == 176);

struct VN_CustomHeaderOld {
    int32_t version;
    char effectName[40];
};

// Stores the effect's settings in its icon. Call this before the model is written
void VN_cusAddUserData(__VN_Model *icon);

// Creates the instance of an icon. models: the effect's inputs. Returns 2 if it exists already, -1 on failure.
int VN_cusCreateRelations(__VN_Model *icon, int count, __VN_Model **models);
void vn_cusRestoreWaiting(); // creates the instances that exchange whole scenes; call after loading
void VN_cusSceneRead();      // creates missing instances of the current scene's icons, without inputs

std::vector<__VN_Model *> vn_cusModelsOf(__VN_Model *icon); // which its effect reads or changes

// Gives copied icons effects of their own. They work on what `together` gives for the models. The arguments are two
// whole branches, or two single models.
void VN_cusCopyEffects(__VN_Model *branch, __VN_Model *copies, const vn_CopiedTogether &together);

// Keeps the effect of an icon for undo, because it is deleted with its icon. Its program is started again.
class vn_KeptEffect
{
  public:
    explicit vn_KeptEffect(__VN_Model *ownIcon);
    ~vn_KeptEffect();
    vn_KeptEffect(const vn_KeptEffect &) = delete;
    void restore(); // call when the icon and the effect's models are back, in the order of index()
    int index() const { return position; }

  private:
    bool restoreElements(custom_effect_list_struct *effect);

    __VN_Model *icon;
    __VN_CustomStatus *module = nullptr; // null: the icon has no effect
    std::string name;
    int position = 0; // among the module's instances
    bool isDisabled = false;
    std::string settings;
    VN_CustomDsoData *elements = nullptr; // for shared objects; owned
    std::vector<__VN_Model *> inputs;     // for programs
};

const char *VN_cusGetRelName(__VN_Model *icon); // the name of the icon's EFFECT; null: none
int VN_cusIconSetSerialId(int icon);            // RETURNS the icon's relation serial number during a load
void VN_cusIconClearSerialIdTable();            // call when all relations are read
