#pragma once

struct VN_GrafList;
struct __VN_GrafNode;

// Fathers and sons among the objects of the scene: models, nodes and elements together. The undo history knows of it.

// The child keeps its place
void VN_modelCreateParent(__VN_GrafNode *father, __VN_GrafNode *child, int selectFather);

// After many have joined him one by one: the father is selected with all below him, in a chain alone
void vn_graflistSelectFather(VN_GrafList *list, __VN_GrafNode *father);

// A new object joins its father where it stands, whether or not what the user parents keeps its place
void vn_modelJoinInPlace(__VN_GrafNode *father, __VN_GrafNode *child);
void vn_modelCutFromFather(__VN_GrafNode *node); // the reverse; VN_modelCut asks first
