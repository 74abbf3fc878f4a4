#pragma once

#include <stdio.h>

#include <memory>

#include "core/model/model.h"

struct custom_command_list_struct;
struct vn_CusRun;

// The commands that exchange data with an effect's program, for vn_cusExchange. They return 1, 0 with a warning, or -1
// on failure, which was reported.

// ---- Programs

int vn_cusStartProgram(const vn_CusRun &run, custom_command_list_struct *command);
// for "Shell" commands, whose program is started directly
int vn_cusRunShell(const vn_CusRun &run, const custom_command_list_struct *command);

// ---- Placements, cameras and tags

int vn_cusWritePlacement(const custom_command_list_struct *command);
int vn_cusReplacePlacement(const vn_CusRun &run, const custom_command_list_struct *command);
int vn_cusWriteCamera(const custom_command_list_struct *command);
int vn_cusWriteTags(custom_command_list_struct *command);
int vn_cusReplaceTags(const vn_CusRun &run, const custom_command_list_struct *command);

// ---- Models, keys and scenes

int vn_cusWriteModel(const custom_command_list_struct *command);
int vn_cusReplacePoints(const vn_CusRun &run, const custom_command_list_struct *command);
int vn_cusReplaceParts(const vn_CusRun &run, const custom_command_list_struct *command);
int vn_cusKeyShapes(const vn_CusRun &run, const custom_command_list_struct *command);
int vn_cusKeyPlacements(const vn_CusRun &run, const custom_command_list_struct *command);
int vn_cusExchangeScene(const custom_command_list_struct *command);

// ---- What the commands share

// Models leave their materials to the scene. The materials of these models belong to no scene, so they are deleted with
// them.
struct vn_CusModelDeleter {
    void operator()(__VN_Model *root) const;
};
using vn_CusOwnModel = std::unique_ptr<__VN_Model, vn_CusModelDeleter>;

vn_CusOwnModel vn_cusReadModel(FILE *file); // without adding it to the scene. Null: unreadable

// Adds the model to the scene and selects it like any new object, so that the user can open an icon's parameters at
// once.
__VN_Model *vn_cusJoinScene(vn_CusOwnModel model);

__VN_Model *vn_cusSourceOf(const custom_command_list_struct *command); // the command's model, or null
bool vn_cusIsHierarchy(const custom_command_list_struct *command); // it means the model's descendants, too
bool vn_cusReadNumbers(FILE *file, float *numbers, int count);     // a line. False: damaged

// When the effect is applied, its model gets a working copy of the shape, which the effect changes at each frame.
void vn_cusPrepareDeformation(const vn_CusRun &run, const custom_command_list_struct *command);
// Moves the points of `to` and its descendants to those of `from`. False: their geometry differs
bool vn_cusTakePoints(const vn_CusRun &run, const custom_command_list_struct *command, __VN_Model *from,
                      __VN_Model *to);

// Calls work(a, b) for both models, and for the descendants at the same places below them.
template <class Work>
bool vn_cusEachPair(__VN_Model *a, __VN_Model *b, Work work)
{
    bool isComplete = work(a, b);
    for (a = a->son, b = b->son; a && b; a = a->brother, b = b->brother)
        isComplete &= vn_cusEachPair(a, b, work);
    return isComplete;
}
