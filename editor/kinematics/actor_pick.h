#pragma once

#include "editor/view/pick.h"

struct VN_Event;

// Returns the model under the pointer, for commands of the Actor module; canUse as in vn_pickForSelected. Null: nothing
// was picked, or something else, in which case the user gets the message `otherwise`
__VN_GrafNode *vn_actorPicked(const VN_Event *event, const vn_NodeTest &canUse,
                              const char *otherwise = "A model must be selected");
