// "Select" commands: what the user has to pick, and whether the command can use it.

#include <algorithm>
#include <string>

#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/exchange_streams.h"

namespace
{
// A row accepts two types of model. Where just one will do, it stands in both fields, so the check
// in vn_cusSelect() needs no special case.
struct Wanted {
    int command;
    const char *kind;
    VN_ModelType type, otherType;
};
} // namespace

// Null: any type of model is accepted
static const Wanted *wantedBy(const custom_command_list_struct *command)
{
    // Only the spline row really has two types: a NURBS curve will do as well. Select commands
    // without a row take any model and are called "model" in the prompt.
    static constexpr Wanted all[] = {
        {VN_CUS_SELECT_SPLINE, "spline", VN_MODELTYPE_SPLINE, VN_MODELTYPE_NURBS_CURVE},
        {VN_CUS_SELECT_FACE, "face", VN_MODELTYPE_FACE, VN_MODELTYPE_FACE},
        {VN_CUS_SELECT_MESH, "mesh", VN_MODELTYPE_MESH, VN_MODELTYPE_MESH},
        {VN_CUS_SELECT_PATCH, "patch", VN_MODELTYPE_PATCH, VN_MODELTYPE_PATCH},
        {VN_CUS_SELECT_NURBS_CURVE, "nurbs curve", VN_MODELTYPE_NURBS_CURVE, VN_MODELTYPE_NURBS_CURVE},
        {VN_CUS_SELECT_NURBS_SURFACE, "nurbs surface", VN_MODELTYPE_NURBS_SURFACE,
         VN_MODELTYPE_NURBS_SURFACE}};
    const auto *wanted = std::ranges::find(all, command->type, &Wanted::command);
    return wanted == std::end(all) ? nullptr : wanted;
}

// The description may have a message of its own just before the command.
static bool isAnnounced(const custom_effect_list_struct *effect, const custom_command_list_struct *select)
{
    // The search starts at the list's head, so there is a predecessor even for the first command.
    const custom_command_list_struct *before = &effect->commands;
    while (before->next && before->next != select)
        before = before->next;
    return before->type == VN_CUS_MESSAGE || before->type == VN_CUS_MOUSE;
}

// Returns an empty text if the description announces the pick itself. Otherwise a face command
// whose first word is Base gives: Pick the face for "Base".
std::string vn_cusSelectPrompt(const custom_effect_list_struct *effect,
                               const custom_command_list_struct *select)
{
    if (isAnnounced(effect, select))
        return "";
    const Wanted *wanted = wantedBy(select);
    return std::string("Pick the ") + (wanted ? wanted->kind : "model") + " for \"" +
           (select->first ? select->first : "") + "\"";
}

// Stores the picked model in the command, or returns -1 and leaves the earlier choice in place. A
// null model means that nothing was picked.
int vn_cusSelect(custom_command_list_struct *select, __VN_Model *model)
{
    if (!model)
        return vn_cusFail(select->type == VN_CUS_SELECT_SPLINE ? "No spline chosen."
                          : select->type == VN_CUS_SELECT_FACE ? "No face chosen."
                                                               : "No model chosen.");
    const Wanted *wanted = wantedBy(select);
    if (wanted && model->type != wanted->type && model->type != wanted->otherType)
        return vn_cusFail((std::string("Must select a ") + wanted->kind + ".").c_str());
    if (model->role == VN_ALGO_CUS_ICON)
        return vn_cusFail("Must not select a custom icon!.");
    // For a hierarchy, a pick of any part stands for the whole, so the root is stored.
    select->model = select->type == VN_CUS_SELECT_HIERARCHY ? VN_modelRoot(model) : model;
    return 1;
}
