#pragma once

#include <stdint.h>

enum VN_ValueType : int32_t;
struct VN_AttGrpIndex;
struct VN_AttributeValue;
struct VN_Camera;
struct VN_ElemIdentity;
struct VN_RenControl;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct expr_node;
struct fcurve;
struct light;
struct wave_list_struct;

// A value that is read from or written to a parameter. It owns nothing
struct VN_AttributeValue {
    int32_t type; // VN_ValueType
    union {
        float f;
        int16_t h; // also the visibility, 0 to 3
        int32_t i;
        int32_t pair[2]; // enumeration, value
        struct {
            int32_t system;
            float value;
        } coord;       // set the system before reading
        const char *s; // not owned
        double d;
        uint8_t c;
        expr_node *node; // VN_TYP_NODE, only inside the expression dialog
    } value;
};

// Each comment names the member of `value` that the type uses
enum VN_ValueType : int32_t {
    VN_TYP_FLOAT = 1,  // f
    VN_TYP_BOOLEAN,    // h
    VN_TYP_ENUMERATED, // pair
    VN_TYP_INTEGER,    // i
    VN_TYP_STRING,     // s
    VN_TYP_DOUBLE,     // d
    VN_TYP_CHAR,       // c
    VN_TYP_SHORT,      // h
    VN_TYP_COORD,      // coord
    VN_TYP_NODE,       // node
    VN_TYP_COLOR       // i
};

// These convert any number; other types than FLOAT, BOOLEAN, INTEGER and COORD give 0
float VN_getAttrValInFloat(const VN_AttributeValue *value);
double VN_getAttrValInDouble(const VN_AttributeValue *value);
int VN_getAttrValInInt(const VN_AttributeValue *value);     // rounds towards 0
int VN_getAttrValInBoolean(const VN_AttributeValue *value); // keeps whole numbers as they are, in 16 bits

// ---- By attribute, for any element of the current scene. They return 0 if the element has no such attribute, or if it
// can't be read or set

// VN_TYP_COORD: set the coordinate system before
int VN_edElementAttValueGet(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value);

// The value is clamped to its range
int VN_edElementAttValueSet(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value);

// *order below 0: `a` comes first. If only one element has the attribute, the other counts as 0 or as an empty text
int VN_edElementAttCompValue(VN_ElemIdentity *a, VN_ElemIdentity *b, VN_AttGrpIndex *index, int *order);
int VN_edCheckPrefixEditable(VN_ElemIdentity *elem); // 1: it is the root of a hierarchy, and not shared

// ---- By f-curve type, for any record, whether it is in a scene or not. They return 0 if the record has no such
// parameter
//
// Angles are in degrees. An enumerated value is in value.pair[1], while the type stays FLOAT. Texts are borrowed. `fcv`
// is the curve of the parameter or null. Some parameters are stored only in their curve; if one of these is set, the
// value stays until the current frame changes.

// coordSys: only for scaling, rotation and translation
int VN_modelGetParam(int fcvType, __VN_Model *model, fcurve *fcv, VN_AttributeValue *value, int coordSys);
int VN_modelSetParam(int fcvType, __VN_Model *model, fcurve *fcv, VN_AttributeValue *value, int coordSys);
int VN_waveGetParam(int fcvType, wave_list_struct *wave, fcurve *fcv, VN_AttributeValue *value);
int VN_waveSetParam(int fcvType, wave_list_struct *wave, fcurve *fcv, VN_AttributeValue *value);
int VN_camGetParam(int fcvType, VN_Camera *camera, fcurve *fcv, VN_AttributeValue *value);
int VN_camSetParam(int fcvType, VN_Camera *camera, fcurve *fcv, VN_AttributeValue *value);
int VN_lightGetParam(int fcvType, light *lit, fcurve *fcv, VN_AttributeValue *value);
int VN_lightSetParam(int fcvType, light *lit, fcurve *fcv, VN_AttributeValue *value);
int VN_materialGetParam(int fcvType, __VN_Material *material, fcurve *unused, VN_AttributeValue *value);
int VN_materialSetParam(int fcvType, __VN_Material *material, VN_AttributeValue *value);
int VN_text2dGetParam(int fcvType, __VN_LclMap *texture, fcurve *unused, VN_AttributeValue *value);
int VN_text2dSetParam(int fcvType, __VN_LclMap *texture, VN_AttributeValue *value);
int VN_text3dGetParam(int fcvType, __VN_Texture3D *texture, fcurve *unused, VN_AttributeValue *value);
int VN_text3dSetParam(int fcvType, __VN_Texture3D *texture, VN_AttributeValue *value);

// Also reads the settings of playback, which don't depend on `control`
int VN_sceneGetParam(int fcvType, VN_RenControl *control, fcurve *unused, VN_AttributeValue *value);
int VN_sceneSetParam(int fcvType, VN_RenControl *control, fcurve *unused, VN_AttributeValue *value);

// display: VN_NODE_SHOWN, else hidden; branch: also for all models below that have nodes
void VN_modelSetHiddenParam(__VN_GrafNode *node, __VN_Model *model, __VN_Elem *elem, int display, int branch);
void VN_modelPropagateMatteParam(__VN_Model *model, float matte); // for the whole branch

// ---- The accessors of the attribute groups, which VN_attdictSetFctsPointers binds to them by name

int VN_generalAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_generalAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_modelAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_modelAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_geomAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_geomAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_ctrlVertxAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_ctrlVertxAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_ptchAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_ptchAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_splAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_splAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_faceAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_faceAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_meshAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_meshAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_crvAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_crvAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_srfAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_srfAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_metaballAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_metaballAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_metaElementAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_metaElementAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_physicalAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_physicalAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_bboxAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_chainAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_chainAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_materialsAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_materialsAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_texture2DAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_texture2DAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_texture3DAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_texture3DAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_camerasAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_camerasAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_lightsAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_lightsAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_spotAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_spotAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_sunAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_sunAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_wavesAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_wavesAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_scenesAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_scenesAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_schemAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_schemAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_animAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_animAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_fcvkeyAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_fcvkeyAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
