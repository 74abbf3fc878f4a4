#pragma once

#include <string>

struct __VN_CustomStatus;
struct __VN_Model;
struct _vn_ChnDrv;
struct custom_command_list_struct;
struct custom_effect_list_struct;

// A running command, with its surroundings
struct vn_CusRun {
    __VN_CustomStatus *module;
    custom_effect_list_struct *effect;
    float time;         // in seconds
    int update;         // 1: an instance is evaluated with the scene
    int *changed;       // becomes 1 if the scene must be redrawn
    _vn_ChnDrv *driver; // null: not for a channel driver
};

// Runs a command that needs no user. Returns 1, 0 with a warning, or -1 on failure, which was reported.
int vn_cusCommand(const vn_CusRun &run, custom_command_list_struct *command);

// Runs a command that exchanges data with the program. Returns 1, 0 with a warning, or -1 on failure, which was
// reported.
int vn_cusExchange(const vn_CusRun &run, custom_command_list_struct *command);
int vn_cusExchangePicture(const custom_command_list_struct *command); // commands for pictures
int vn_cusReadIcon(const vn_CusRun &run, custom_command_list_struct *command);

// "Select" commands. The prompt is empty if the description tells the user itself what to pick. vn_cusSelect gives the
// command the picked model, or null if nothing was picked. Returns 1, or -1 if it can't be used, which was reported.
std::string vn_cusSelectPrompt(const custom_effect_list_struct *effect,
                               const custom_command_list_struct *select);
int vn_cusSelect(custom_command_list_struct *select, __VN_Model *model);

int vn_cusSendTags(const custom_command_list_struct *command); // sends the tags stored in the command

// Returns a new copy of a model and its descendants without geometry, with either placements or user data.
__VN_Model *vn_cusBareCopy(__VN_Model *model, bool withUserData);

// Reads a model from the program and deletes it
void vn_cusSkipModel(const custom_command_list_struct *command);
