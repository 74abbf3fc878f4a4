#pragma once

struct __VN_GrafNode;
struct VN_Event;

// The one under the pointer. Null: nothing is there; what is no model is told
__VN_GrafNode *vn_actorPicked(const VN_Event *event, const char *otherwise = "A model must be selected");
