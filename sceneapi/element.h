#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/opensyst/custom_element.h"

enum VN_GeomType : int32_t;
enum VN_ModelType : int32_t;
struct QLN_Scene;
struct VN_AttGrpIndex;
struct VN_AttributeValue;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_RelList;
struct VN_Relations;
struct __VN_Elem;
struct __VN_Material;
struct __VN_Model;

// The type of an attribute's value, with the member that holds it
enum QLN_ValueType : int32_t {
    QLN_TYPE_BOOLEAN = 1, // h
    QLN_TYPE_CHAR,        // c
    QLN_TYPE_SHORT,       // h
    QLN_TYPE_INTEGER,     // i; enumerations too
    QLN_TYPE_FLOAT,       // f
    QLN_TYPE_DOUBLE,      // d
    QLN_TYPE_STRING,      // s
    QLN_TYPE_COORD        // coord
};

// The types have other numbers than those of VN_AttributeValue.
struct QLN_AttributeValue {
    int32_t type;
    union {
        int16_t h;
        uint8_t c;
        int32_t i;
        float f;
        double d;
        const char *s; // borrowed
        struct {
            int32_t system;
            float value;
        } coord;
    } value;
};

// A part of a model's geometry, or a key of a curve. Calls take arrays of them, which are the client's
struct QLN_SubElem {
    int32_t ed, chapid;
    int32_t status; // error number of the last operation
    int32_t elemid;
    VN_GeomType geom;
    int32_t shape; // the definition it was taken from
    // 0 empty or refused, 1 polygon, 2 mesh control vertex, 3 triangle, 4 its corner, 5 f-curve key,
    // 6 edge, 7 projected curve, 8 trim curve, 9 iso curve, 10 NURBS curve, 11 NURBS surface, 12
    // spline, 13 patch control vertex, 14 hole
    int32_t kind;
    int32_t index;  // position of the part; polygon (2, or -1), triangle, edge from 1, 0 U or 1 V
    int32_t index2; // = -1; corner, or the vertex when index is -1
    float value;    // iso parameter, time in seconds
};

// el null: a new handle, the caller's
QLN_Elem *QLN_elemInit(QLN_Elem *el, int ed, int chapid, int elemid, int groupid);

// 13, not reported: no such place; deleted ones pass
int QLN_elemQLN2VANT(const QLN_Elem *el, __VN_Elem **plm);

// Whether the element is one of the scene, if QLN_VERIFY_ELEMENTS is set. The check of a kind asks for its own bit
// and then calls the second, which always looks. Both accept deleted elements
int qln_elementVerify(const QLN_Scene *scene, const QLN_Elem *el);
int qln_elementCheck(const QLN_Scene *scene, const QLN_Elem *el);

// An element with its record, which is never null at 0
int qln_elemGetModel(const QLN_Scene *scene, const QLN_Elem *el, __VN_Elem **plm, __VN_Model **model);
int qln_elemGetMaterial(const QLN_Scene *scene, const QLN_Elem *el, __VN_Elem **plm,
                        __VN_Material **material);

// 0 yes
int QLN_subElemBelongs(const QLN_Elem *el, int min, int max, const QLN_SubElem *sub, int kind,
                       const char *message);

// texts are borrowed
int QLN_elementGetAttribute(const QLN_Scene *scene, const QLN_Elem *el, int track, QLN_AttributeValue *value);

// 3: written, but converted
int QLN_elementSetAttribute(const QLN_Scene *scene, const QLN_Elem *el, int track,
                            const QLN_AttributeValue *value);

// in place; value->type stays the OLD one: never twice
int QLN_attributeValueConvert(int type, QLN_AttributeValue *value);
int qln_attributeValueVN2QLN(const VN_AttributeValue *from, QLN_AttributeValue *to);

// 3: converted; index may be null
int qln_attributeValueQLN2VN(const QLN_AttributeValue *from, const VN_AttGrpIndex *index,
                             VN_AttributeValue *to);

// el null: ed tells the dictionary, else -1; chapid -1 any; receivers may be null; report 0: silent
int QLN_elemTestArgument(const QLN_Elem *el, int ed, VN_ElemDict **dict, VN_ElemList **chapter,
                         __VN_Elem **elem, int chapid, const char *caller, int report);
int QLN_elementIsValid(const QLN_Scene *scene, const QLN_Elem *el,
                       int *valid); // says nothing; deleted ones are

// A relation group of an element: forward 1 its relations to others, 0 those to it. -1 none
int qln_elemTestRelation(__VN_Elem *elem, int forward, int group, VN_Relations **relations, VN_RelList **list,
                         const char *caller, int report);

// --- From element to element. These work on the dictionary that the handles name, whatever scene is current. They fill
// `out`, or a new handle that is the caller's to free, and give it; null: there is none

QLN_Elem *QLN_elemGet(int ed, int chapid, const char *name, QLN_Elem *out); // [prefix-]name[.version]
QLN_Elem *QLN_elemGetFirstInChap(int ed, int chapid, int rootsOnly, QLN_Elem *out);
QLN_Elem *QLN_elemGetNextInChap(const QLN_Elem *el, int rootsOnly, QLN_Elem *out);
QLN_Elem *QLN_elemGetRoot(const QLN_Elem *el,
                          QLN_Elem *out); // of models, cameras, lights; others: `out` as it was
QLN_Elem *QLN_elemGetParent(const QLN_Elem *el, QLN_Elem *out);  // of models
QLN_Elem *QLN_elemGetChild(const QLN_Elem *el, QLN_Elem *out);   // the first one
QLN_Elem *QLN_elemGetSibling(const QLN_Elem *el, QLN_Elem *out); // the next one

// fcvId -1: any. One walk at a time for each element and group
QLN_Elem *QLN_elemGetFirstFcurve(const QLN_Elem *el, int group, int fcvId, QLN_Elem *out);
QLN_Elem *QLN_elemGetNextFcurve(const QLN_Elem *el, int group, int fcvId, QLN_Elem *out);

const char *QLN_elemGetName(const QLN_Elem *el); // with prefix and version; borrowed

// 37 refused, 38 done under another name. *proposal, when not null, is a new text then: a name that is free, or the one
// that the element has got
int QLN_elemChangeName(const QLN_Elem *el, const char *name, char **proposal);
void QLN_elemDump(const QLN_Elem *el, FILE *file);

// 0: a member of the pair that a camera or light makes with its interest, of which lists have the head only. After
// qln_updateHierarchyInfo
int qln_elementValidateInterest(const QLN_Scene *scene, int chapter, int element);

// --- What an element is called and how the schematic shows it. Texts go into buffers of `size` bytes, the length and
// one more; 4 too small, the buffer is left alone

int QLN_elementGetPrefixLength(const QLN_Scene *scene, const QLN_Elem *el, int *length);
int QLN_elementGetPrefix(const QLN_Scene *scene, const QLN_Elem *el, int size, char *prefix);
int QLN_elementSetPrefix(const QLN_Scene *scene, const QLN_Elem *el, const char *prefix); // or null
int QLN_elementGetNameLength(const QLN_Scene *scene, const QLN_Elem *el, int *length);
int QLN_elementGetName(const QLN_Scene *scene, const QLN_Elem *el, int size, char *name);
int QLN_elementSetName(const QLN_Scene *scene, const QLN_Elem *el, const char *name); // UTF-8 or Latin-1
int QLN_elementGetRevision(const QLN_Scene *scene, const QLN_Elem *el, int *revision);
int QLN_elementGetSelectionType(const QLN_Scene *scene, const QLN_Elem *el, int *type);
int QLN_elementGetHierarchyLevel(const QLN_Scene *scene, const QLN_Elem *el, int *level);
int QLN_elementGetWireColor(const QLN_Scene *scene, const QLN_Elem *el, int *colour);
int QLN_elementSetWireColor(const QLN_Scene *scene, const QLN_Elem *el, int colour);
int QLN_elementGetWireType(const QLN_Scene *scene, const QLN_Elem *el, int *type);
int QLN_elementSetWireType(const QLN_Scene *scene, const QLN_Elem *el, int type);
int QLN_elementGetSchematicPosition(const QLN_Scene *scene, const QLN_Elem *el, float *x, float *y);
int QLN_elementGetSchematicCollapsed(const QLN_Scene *scene, const QLN_Elem *el, int *collapsed);
int QLN_elementGetChapter(const QLN_Scene *scene, const QLN_Elem *el, int *chapter);

// --- Files of single elements

// With a database: a file name of it, without version the latest. Without: a path, from the working directory on. The
// suffix tells the chapter
int QLN_elementLoad(const int *dbase, const QLN_Scene *scene, const char *name, QLN_Elem *el);
int QLN_elementSave(const int *dbase, const QLN_Scene *scene, const QLN_Elem *el); // 50 only roots have files

// Under another name, which the element in memory doesn't take; 117 there is such a file. Without a database into the
// folder that the name begins with
int QLN_elementSaveAs(const int *dbase, const QLN_Scene *scene, const QLN_Elem *el, const char *file);
int QLN_elementDelete(const int *dbase, const char *name); // the file alone; 86 in use, or locked

// path without suffix
int qln_saveAnElement(VN_ElemDict *dict, int chapter, __VN_Elem *plm, const char *path);

// --- Elements come and go

// NO status: 1 made, 0 not, and the geometry is still the caller's
int qln_elemCreateModel(const QLN_Scene *scene, void *geometry, VN_ModelType type, QLN_Elem *el,
                        const char *name = nullptr);
int QLN_elemCopy(const QLN_Elem *source, const QLN_Elem *target); // all settings of a camera; nothing else

// The handle is empty afterwards. 85 a model with children, 16 a camera
int QLN_elementDestroy(const QLN_Scene *scene, QLN_Elem *el);
int qln_elementDestroy(const QLN_Scene *scene, __VN_Elem *plm); // without history

// --- What the external ray tracer shades it with, and what drives it

// The shaders of a material, texture or light; `kind` is the chapter of the shader. The file comes from the database
int QLN_elementMRShaderCreate(const QLN_Scene *scene, const QLN_Elem *el, const int *shaderDb, int kind,
                              const char *shaderName, QLN_Elem *shader);
int QLN_elementMRShaderGetNb(const QLN_Scene *scene, const QLN_Elem *el, int kind, int *nb);
int QLN_elementMRShaderGet(const QLN_Scene *scene, const QLN_Elem *el, int kind, int nb, QLN_Elem *shaders);

// mode 0: expressions that drive the element, 1: those that read it. trackName null: of any track
int QLN_elementGetNbExpressions(const QLN_Scene *scene, const QLN_Elem *el, const char *trackName, int mode,
                                int *nb);
int QLN_elementGetExpressions(const QLN_Scene *scene, const QLN_Elem *el, const char *trackName, int mode,
                              int nb, QLN_Elem *expressions);
