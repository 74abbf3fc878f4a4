#pragma once

struct __VN_CustomStatus;
struct __VN_Model;
struct _vn_ChnDrv;
struct custom_command_list_struct;
struct custom_effect_list_struct;

// A command under way, and what it was called with
struct vn_CusRun {
    __VN_CustomStatus *module;
    custom_effect_list_struct *effect;
    float time;         // seconds
    int update;         // 1: an instance, while the scene is evaluated
    int *changed;       // set to 1: the scene must be drawn again
    _vn_ChnDrv *driver; // of a channel driver, else null
};

// The commands that tell the program something, or take something from it. 1 done, 0 with a warning, -1 failed and told
int vn_cusExchange(const vn_CusRun &run, custom_command_list_struct *command);
int vn_cusExchangePicture(const custom_command_list_struct *command); // those about pictures
int vn_cusReadIcon(const vn_CusRun &run, custom_command_list_struct *command);

int vn_cusSendTags(const custom_command_list_struct *command); // those that the command holds

// Its hierarchy without geometry: with the placements, or with the user data. New
__VN_Model *vn_cusBareCopy(__VN_Model *model, bool withUserData);

void vn_cusDropModel(
    const custom_command_list_struct *command); // one that the program sends and nobody needs
