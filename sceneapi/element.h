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

enum QLN_SubElemKind : int32_t {
    QLN_PART_NONE, // an empty or refused handle
    QLN_PART_POLYGON,
    QLN_PART_CORNER,
    QLN_PART_TRIANGLE,
    QLN_PART_TRIANGLE_CORNER,
    QLN_PART_KEY, // of a function curve
    QLN_PART_EDGE,
    QLN_PART_PROJECTED_CURVE,
    QLN_PART_TRIM_CURVE,
    QLN_PART_ISO_CURVE,
    QLN_PART_NURBS_CURVE_POINT,
    QLN_PART_NURBS_SURFACE_POINT,
    QLN_PART_SPLINE_POINT,
    QLN_PART_PATCH_POINT,
    QLN_PART_HOLE
};

// A part of a model's geometry, or a key of a curve. Callers own the arrays of them that functions take
struct QLN_SubElem {
    int32_t ed, chapid;
    int32_t status; // error number of the last function that used the handle
    int32_t elemid;
    VN_GeomType geom;
    int32_t shape; // the shape that the part belongs to
    int32_t kind;  // QLN_SubElemKind
    // Number of the part, from 0, but from 1 for edges. Corners: the polygon or triangle with the corner, or -1 for a
    // vertex that no polygon uses. Iso curves: the direction, 0 for U, 1 for V
    int32_t index;
    int32_t index2; // corners: the number of the corner, or of the vertex if `index` is -1; else -1
    float value;    // parameter of an iso curve, or time of a key in seconds
};

// Fills a handle. `elemid` -1: it names no element. el null: returns a new handle, which the caller frees
QLN_Elem *QLN_elemInit(QLN_Elem *el, int ed, int wantedChapter, int elemid, int groupid);

// Gives the core's element of a handle, also a deleted one. VN_ERR_ELEMENT, without a message: there is none
int QLN_elemQLN2VANT(const QLN_Elem *el, __VN_Elem **elem);

// Whether the element is in the scene. The first function looks only if QLN_VERIFY_ELEMENTS is set; checks of a kind
// have a bit of their own, and call the second, which always looks. Both accept deleted elements
int qln_elementVerify(const QLN_Scene *scene, const QLN_Elem *el);
int qln_elementCheck(const QLN_Scene *scene, const QLN_Elem *el);

// An element with its record, which isn't null if the function returns 0
int qln_elemGetModel(const QLN_Scene *scene, const QLN_Elem *el, __VN_Elem **elem, __VN_Model **model);
int qln_elemGetMaterial(const QLN_Scene *scene, const QLN_Elem *el, __VN_Elem **elem,
                        __VN_Material **material);

// Returns 0 if the part belongs to the element, is of this kind and has a number from min to max
int QLN_subElemBelongs(const QLN_Elem *el, int min, int max, const QLN_SubElem *sub, int kind,
                       const char *message);

// Texts are borrowed
int QLN_elementGetAttribute(const QLN_Scene *scene, const QLN_Elem *el, int track, QLN_AttributeValue *value);

// VN_ERR_WARNING: the value had to be converted to be written
int QLN_elementSetAttribute(const QLN_Scene *scene, const QLN_Elem *el, int track,
                            const QLN_AttributeValue *value);

// In place. value->type keeps the old type, so a value must not be converted twice
int QLN_attributeValueConvert(int type, QLN_AttributeValue *value);
int qln_attributeValueVN2QLN(const VN_AttributeValue *from, QLN_AttributeValue *to);

// VN_ERR_WARNING: converted; index may be null
int qln_attributeValueQLN2VN(const QLN_AttributeValue *from, const VN_AttGrpIndex *index,
                             VN_AttributeValue *to);

// Checks a handle, or if `el` is null, the dictionary (with a handle, pass -1). wantedChapter: the chapter that the
// handle must have; -1: any. The records that are found go into dict, chapter and elem, which may be null. report 0:
// no messages
int QLN_elemTestArgument(const QLN_Elem *el, int dictionary, VN_ElemDict **dict, VN_ElemList **chapter,
                         __VN_Elem **elem, int wantedChapter, const char *caller, int report);
// No messages; deleted elements count as valid
int QLN_elementIsValid(const QLN_Scene *scene, const QLN_Elem *el, int *valid);

// The relations of an element in a group: forward 1 those to other elements, 0 those from others. Returns -1 if there
// are none
int qln_elemTestRelation(__VN_Elem *elem, int forward, int group, VN_Relations **relations, VN_RelList **list,
                         const char *caller, int report);

// --- From element to element. These work on the dictionary that the handles name, whatever scene is current. They fill
// and return `out`, or a new handle that the caller frees if `out` is null. They return null if there is no such
// element

QLN_Elem *QLN_elemGet(int ed, int wantedChapter, const char *name, QLN_Elem *out); // [prefix-]name[.version]
QLN_Elem *QLN_elemGetFirstInChap(int ed, int wantedChapter, int rootsOnly, QLN_Elem *out);
QLN_Elem *QLN_elemGetNextInChap(const QLN_Elem *el, int rootsOnly, QLN_Elem *out);
// Of models, cameras and lights; for others `out` stays as it was
QLN_Elem *QLN_elemGetRoot(const QLN_Elem *el, QLN_Elem *out);
QLN_Elem *QLN_elemGetParent(const QLN_Elem *el, QLN_Elem *out);  // of models
QLN_Elem *QLN_elemGetChild(const QLN_Elem *el, QLN_Elem *out);   // the first one
QLN_Elem *QLN_elemGetSibling(const QLN_Elem *el, QLN_Elem *out); // the next one

// fcvId -1: curves of any attribute. An element can have only one such walk at a time in each group
QLN_Elem *QLN_elemGetFirstFcurve(const QLN_Elem *el, int group, int fcvId, QLN_Elem *out);
QLN_Elem *QLN_elemGetNextFcurve(const QLN_Elem *el, int group, int fcvId, QLN_Elem *out);

const char *QLN_elemGetName(const QLN_Elem *el); // with prefix and version; borrowed

// VN_ERR_DUPLICATE_NAME: refused; VN_ERR_NAME_FORMAT: done, but under another name. In both cases *proposal, if it
// isn't null, gets a new text with a name: one that is free, or the one that the element has now
int QLN_elemChangeName(const QLN_Elem *el, const char *name, char **proposal);
void QLN_elemDump(const QLN_Elem *el, FILE *file);

// Lists show a camera, or a spot light, and its interest as one entry. Returns 0 if the element is the one of the
// pair that lists leave out. Call qln_updateHierarchyInfo before
int qln_elementValidateInterest(const QLN_Scene *scene, int chapter, int element);

// --- Names, and looks in the schematic. Texts go into buffers of `size` bytes: their length and one more.
// VN_ERR_ERROR: the buffer is too small, and stays as it is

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

// With a database, the name of one of its files, without a version the latest. Without a database, a path from the
// working directory. The suffix tells the chapter
int QLN_elementLoad(const int *dbase, const QLN_Scene *scene, const char *name, QLN_Elem *el);
// VN_ERR_WRITE_NON_ROOT: the element is no root, and only roots have files
int QLN_elementSave(const int *dbase, const QLN_Scene *scene, const QLN_Elem *el);

// Saves under another name; the element in memory keeps its own. VN_ERR_FILE_EXISTS: such a file exists. Without a
// database the file goes into the folder that the name begins with
int QLN_elementSaveAs(const int *dbase, const QLN_Scene *scene, const QLN_Elem *el, const char *file);

// Deletes only the file. Its name has to be whole, like "crate.1-0.hrc". VN_ERR_DELETE_ELEMENT: there is none, or it
// is in use or locked
int QLN_elementDelete(const int *dbase, const char *name);

// path without suffix
int qln_saveAnElement(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *path);

// --- Creating, copying and destroying elements

// Returns no status, but 1 if the model was created. 0: this failed, and the caller still owns the geometry
int qln_elemCreateModel(const QLN_Scene *scene, void *geometry, VN_ModelType type, QLN_Elem *el,
                        const char *name = nullptr);
int QLN_elemCopy(const QLN_Elem *source, const QLN_Elem *target); // all settings of a camera; nothing else

// The handle is empty afterwards. VN_ERR_NOT_A_LEAF: a model with children; VN_ERR_BAD_ARGUMENT: a camera
int QLN_elementDestroy(const QLN_Scene *scene, QLN_Elem *el);
int qln_elementDestroy(const QLN_Scene *scene, __VN_Elem *elem); // without history

// --- Shaders for the external ray tracer, and expressions

// The shaders of a material, texture or light; `kind` is the chapter of the shader. The file comes from the database
int QLN_elementMRShaderCreate(const QLN_Scene *scene, const QLN_Elem *el, const int *shaderDb, int kind,
                              const char *shaderName, QLN_Elem *shader);
int QLN_elementMRShaderGetNb(const QLN_Scene *scene, const QLN_Elem *el, int kind, int *nb);
int QLN_elementMRShaderGet(const QLN_Scene *scene, const QLN_Elem *el, int kind, int nb, QLN_Elem *shaders);

// mode 0: the expressions that drive the element; 1: those that read it. trackName null: of any track
int QLN_elementGetNbExpressions(const QLN_Scene *scene, const QLN_Elem *el, const char *trackName, int mode,
                                int *nb);
int QLN_elementGetExpressions(const QLN_Scene *scene, const QLN_Elem *el, const char *trackName, int mode,
                              int nb, QLN_Elem *expressions);
