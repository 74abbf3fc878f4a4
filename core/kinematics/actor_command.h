#pragma once

struct __VN_GrafNode;

// The selected model, for commands on skeletons, envelopes and physics. Null: no model is selected, or several are; a
// message says so
__VN_GrafNode *vn_actorSelected();
