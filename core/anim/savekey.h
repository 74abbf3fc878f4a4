#pragma once

#include <stdio.h>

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

// Channels are handed to save key as group, relation and f-curve type, as the attribute dictionary ties them:
// VN_RELGR_TRANSFO, VN_ATTR_MODEL_SCALING and VN_FCV_MODEL_SCALING_X, for example. byType 1: the f-curve of that type,
// 0: the relation's first.

// finds or makes; null: type not in the dictionary. The element owns the curves
void VN_fcurveCheckAdd(__VN_Elem *elem, int index, int fcvType, fcurve **fcv);

// first curve of the relation, not of an f-curve type: VN_ATTR_NODE_LATTICE_KEYS
void VN_fcurveCheckAdd1(__VN_Elem *elem, int index, int relation, fcurve **fcv);

// all null: unknown relation
void VN_fcurveCheckAdd3(__VN_Elem *elem, int index, int relation, fcurve **x, fcurve **y, fcurve **z);

// at VN_frameCurrent; link: for VN_FCV_MODEL_PATH; fitting: for the types of fittings
void VN_savekeyModel(__VN_Model *model, int group, int relation, int fcvType, int byType, float value,
                     int link, void *fitting);
void VN_savekeyObjectAll(__VN_Model *model); // scaling, rotation, translation or path

// The model and all below it
void vn_savekeyBranchAll(__VN_Model *model); // scaling, rotation and translation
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

// link: for VN_FCV_CAMERA_PATH and VN_FCV_INTEREST_PATH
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
