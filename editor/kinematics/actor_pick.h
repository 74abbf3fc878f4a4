#pragma once

struct __VN_GrafNode;
struct VN_Event;

// The model under the pointer, for commands of the Actor module. Null: nothing is there; `otherwise` tells of anything else
__VN_GrafNode *vn_actorPicked(const VN_Event *event, const char *otherwise = "A model must be selected");
