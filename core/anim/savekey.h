#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_ARelation;
struct VN_Camera;
struct VN_PtchFitting;
struct VN_SplFitting;
struct VN_Vector;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct fcurve;
struct light;
struct link;

// Channels that callers hand to save key, as group/relation: f-curve types (argument 5 of
// VN_savekeyModel: 1 the f-curve of that type, 0 the relation's first). Model: scaling 1/100: 1 to
// 3, rotation 1/101: 4 to 6, visibility 0/10: 175, branch 0/12: 273, matte 0/15: 371, branch 0/16:
// 372, dynamics 11: 178, shape 2/200: 8, spline fitting 2/220: 107 to 113, branch 2/221: 114 to
// 120, patch fitting 2/230: 121 to 129, branch 2/231: 130 to 138, quick-stretch 2/239: 233 to 256.
// Camera: roll 1/1130: 11, lens 0/1131 to 1140: 12 to 21, visibility 0/1100: 177. Light: colour
// 0/2130: 22 to 24, cone 2131: 25, spread 2132: 26, falloff 2134, 2135: 28, 29, shadow 2136: 30,
// sun time 1/2120: 189, visibility 0/2100: 176.

// finds or makes; null: type not in the dictionary. The element owns the curves, as below
void VN_fcurveCheckAdd(__VN_Elem *elem, int index, int fcvType, fcurve **fcv);

// first curve of the relation, not an f-curve type: lattice keys pass 211, 216
void VN_fcurveCheckAdd1(__VN_Elem *elem, int index, int relation, fcurve **fcv);

// all null: unknown relation
void VN_fcurveCheckAdd3(__VN_Elem *elem, int index, int relation, fcurve **x, fcurve **y, fcurve **z);

// at VN_frameCurrent; byType 0: first curve of the relation; link: type 7; fitting: 107 to 138
void VN_savekeyModel(__VN_Model *model, int group, int relation, int fcvType, int byType, float value,
                     int link, void *fitting);
void VN_savekeyObjectAll(__VN_Model *model); // scaling, rotation, translation or path
void vn_savekeyBranchAll(__VN_Model *model); // the next three, for the model and all below it
void vn_savekeyBranchScale(__VN_Model *model);
void vn_savekeyBranchRotate(__VN_Model *model);
void vn_savekeyBranchTranslate(__VN_Model *model); // on paths
void vn_savekeyBranchHidden(__VN_Model *model, __VN_GrafNode *node);

// copies the points of shape 0 into it; 0: no such shape
int vn_modelSetIDefinition(__VN_Model *model, int shape);
void VN_savekeyMaterial(__VN_Model *model); // current material
void VN_savekeyLTexture(__VN_Model *model); // first 2D texture of the current material
void VN_savekeyGTexture(__VN_Model *model); // current global 2D texture
void VN_savekeyLTexture3D(__VN_Model *model);
void VN_savekeyGTexture3D(__VN_Model *model);

// link: types 9, 10
void VN_savekeySingleCam(VN_Camera *camera, int group, int relation, int fcvType, int byType, float value,
                         int link);
void VN_savekeyCamera(VN_Camera *camera, __VN_GrafNode *node); // all channels; node: visibility
void VN_savekeyLit(light *lit, int group, int relation, int fcvType, float value, int link); // no byType
void vn_savekeyTripleLit(light *lit, int group, int relation, int firstType, VN_Vector value);
void vn_savekeyLight(light *lit, __VN_GrafNode *node); // all channels
void VN_savekeyLightMatter(light *lit);                // shading channels

// nothing when null or inactive
void vn_savekeyFitAll(__VN_Model *model, VN_SplFitting *fitting, int branch);
void vn_savekeyPFitAll(__VN_Model *model, VN_PtchFitting *fitting, int branch); // the same
void VN_savekeyDynamicSetup(__VN_Model *model);                                 // only posLock
void VN_savekeyPhysicalProps(__VN_Model *model); // elasticity and both frictions
void VN_depthFadingSaveKey();
void VN_layerFogSaveKey();

// 1 when a key of the selection changed; transfo 0 scaling, 1 rotation, 2 translation
int VN_sceneKeyEdit(int transfo, int frame, int update);

// seconds
void vn_relationActiveRangeSetKey(VN_ARelation *relation, __VN_Elem *owner, int chapter, int index,
                                  float start, float end, int active);
void VN_mdlCharDefineKey(__VN_Model *model, int frame, int remove); // with its symmetric partner
int VN_scenePlotExplicitFcvsFromAnim(int kind); // 1 plotted; kind 1 trajectory, 2 translation, 3 rotation
int VN_scenePlotKinStateFromAnim();
int VN_scenePlotShapeFromAnim();

// makes the explicit path when missing
void VN_modelAnimPlotTrajectory(__VN_Elem *elem, __VN_Model *model, int index, float time);
