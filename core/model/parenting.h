#pragma once

#include <stdint.h>

struct VN_GrafList;
struct __VN_GrafNode;

// Parenting objects of the scene: models, nodes and elements together. It can be undone.

enum vn_FatherSelection : int32_t { VN_KEEP_SELECTION, VN_SELECT_FATHER }; // for `selectFather`

// The child keeps its place in the world if VN_hrchCpst is set
void VN_modelCreateParent(__VN_GrafNode *father, __VN_GrafNode *child, int selectFather);

// To be called after many children were added one by one: selects the father with its branch, but a part of a chain
// alone
void vn_graflistSelectFather(VN_GrafList *list, __VN_GrafNode *father);

// Gives a new object a father. The object always keeps its place in the world, whatever VN_hrchCpst says
void vn_modelJoinInPlace(__VN_GrafNode *father, __VN_GrafNode *child);
void vn_modelCutFromFather(__VN_GrafNode *node); // cuts without a check; VN_modelCut checks first
