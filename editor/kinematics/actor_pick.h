#pragma once

#include "editor/view/pick.h"

struct VN_Event;

// Returns the model under the pointer, for commands of the Actor module; canUse as in vn_pickForSelected. Null: no
// model was picked, and the user is told so, with the message `ifNoModel` if it was another kind of object
__VN_GrafNode *vn_actorPicked(const VN_Event *event, const vn_NodeTest &canUse,
                              const char *ifNoModel = "A model must be selected");
