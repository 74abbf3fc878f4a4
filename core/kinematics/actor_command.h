#pragma once

struct __VN_GrafNode;

// The one selected model, for the commands on skeletons, envelopes and physics. Null: there is none, or several, and the
// user knows
__VN_GrafNode *vn_actorSelected();
