#pragma once

#include "core/system/errors.h"

struct __VN_GrafNode;

// What the commands on skeletons, envelopes and physics have in common: whom they work on, and how they answer.

// Stands in the status line although the module shows its prompts again
void vn_actorTell(const char *text, int severity = VN_SEVERITY_MESSAGE);
void vn_actorRefuse(const char *why, int severity = VN_SEVERITY_WARNING);

// The one selected model. Null: there is none, or several, and the user knows
__VN_GrafNode *vn_actorSelected();
