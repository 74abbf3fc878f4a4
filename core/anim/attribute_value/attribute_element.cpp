// The attributes that all elements have, and those of cameras, lights, materials, textures, waves and the scene itself,
// which have only parameters.

#include <charconv>
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/anim/attribute_value/attribute_group.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/deform/metaball.h"
#include "core/matter/light.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/model.h"
#include "core/model/schematic.h"
#include "core/model/schematic/tree.h"
#include "core/system/text.h"

// --- every element

// The number with which a text begins, else 0
static int leadingNumber(const char *text)
{
    // from_chars writes number only when digits, or a minus and digits, begin the text and the
    // result fits an int. So "12b" gives 12 and "007" gives 7, while "v3", " 5" with its leading
    // space, an empty text or a null pointer leave the 0.
    int number = 0;
    if (text)
        std::from_chars(text, text + strlen(text), number);
    return number;
}

int VN_generalAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // A false access ends the call with 0 before the element is touched. An id that the switch
    // doesn't know gives 0 too, so the caller sees both as unreadable.
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    if (!access)
        return 0;

    // Either pointer may be null. Without names, texts are stored from a null pointer and numbers
    // as 0; without a node, the element's own copy of the state is used.
    const VN_DbListNode *names = access.elem->listNode;
    const __VN_GrafNode *node = access.elem->grafNode;
    switch (access.id) {
    case VN_FCV_CHAPTER:
        // The chapter comes from the identity the caller passed, as the other cases read the
        // element that was found for it.
        return vn_attributeStoreNumber(access, elem->chapter);
    case VN_FCV_ELEMENT_PREFIX:
        return vn_attributeStoreText(access, names ? names->prefix : nullptr);
    case VN_FCV_ELEMENT_NAME:
        return vn_attributeStoreText(access, names ? names->name : nullptr);
    case VN_FCV_ELEMENT_REVISION:
        // Revision and precision are kept as text, so the attribute's number is taken from the
        // digits at their start.
        return vn_attributeStoreNumber(access, names ? leadingNumber(names->vers) : 0);
    case VN_FCV_ELEMENT_PRECISION:
        return vn_attributeStoreNumber(access, names ? leadingNumber(names->prec) : 0);
    case VN_FCV_ELEMENT_SELECTION:
        // Where there is a node, its selection, colour and display count before those in the
        // element.
        return vn_attributeStoreNumber(access, node ? node->selected : access.elem->selected);
    case VN_FCV_HIERARCHY_LEVEL:
        return vn_attributeStoreNumber(access, access.elem->hierLevel);
    case VN_FCV_WIRE_COLOUR:
        // A wire colour is turned into its palette index here. recoloured() makes the same call
        // with 0 to get the other part, which it keeps when the index changes.
        return vn_attributeStoreNumber(
            access, VN_mapWireToIndexColour(node ? node->colour : access.elem->colour, /*givesIndex=*/1));
    case VN_FCV_WIRE_STATE:
        return vn_attributeStoreNumber(access, node ? node->display : access.elem->dispState);
    default:
        return 0;
    }
}

// The prefix can change only for a live element at the top of its hierarchy that isn't shared. An
// identity that finds nothing in the current dictionary gives 0.
int VN_edCheckPrefixEditable(VN_ElemIdentity *elem)
{
    const __VN_Elem *foundElem = vn_elementAt(vn_currentDict(), *elem);
    return foundElem && foundElem->deleteState == VN_ELEM_LIVE && foundElem->hierLevel == 0 &&
           !foundElem->shared;
}

static bool setPrefix(const vn_AttributeAccess &access, const char *prefix)
{
    // The check takes a pointer that isn't const, so it gets a copy and the identity in the access
    // stays as it is.
    VN_ElemIdentity elem = *access.identity;
    // An empty prefix is refused before the dictionary is searched.
    if (!*prefix || !VN_edCheckPrefixEditable(&elem))
        return false;

    // VN_edElementChangeName gets the address of this pointer, so it needs a copy of its own
    // rather than the text in the list node. The copy is freed after the call, through whatever
    // the pointer then holds.
    char *name = stringCopy(access.elem->listNode->name);
    const bool isRenamed = VN_edElementChangeName(access.elem, elem.chapter, prefix, &name);
    free(name);
    return isRenamed;
}

static bool setName(const vn_AttributeAccess &access, const char *wanted)
{
    // The former name may be null, hence the test before strcmp.
    const char *former = access.elem->listNode->name;
    if (!*wanted || access.elem->shared)
        return false;
    // Setting the name an element already has succeeds without renaming it. Only a different name
    // goes to vn_edNameElement, whose result decides. Shared elements have been refused by then,
    // even for an equal name.
    return (former && strcmp(former, wanted) == 0) ||
           vn_edNameElement(access.elem, access.identity->chapter, wanted);
}

// The index selects a colour of the present palette.
static int recoloured(int colour, int index)
{
    // Only the index is replaced: the inner call takes the other part from the old colour, and the
    // outer one joins it to the new index.
    return VN_mapIndexToWireColour(index, VN_mapWireToIndexColour(colour, /*givesIndex=*/0));
}

// Attributes that can't be changed here aren't an error.
int VN_generalAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWrite(elem, index, value);
    if (!access)
        return 0;
    // The cases below read a member of the value's union without converting it, so the type must
    // match first. A mismatch changes nothing and still returns 1.
    if (value->type != access.attribute->type)
        return 1;

    __VN_GrafNode *node = access.elem->grafNode;
    // Text stays null if the element has no list node or the value isn't a string. setPrefix() and
    // setName() rely on this, since they use both without a test.
    const char *text = access.elem->listNode && value->type == VN_TYP_STRING ? value->value.s : nullptr;
    switch (access.id) {
    case VN_FCV_ELEMENT_PREFIX:
        return text ? setPrefix(access, text) : 1;
    case VN_FCV_ELEMENT_NAME:
        return text ? setName(access, text) : 1;
    case VN_FCV_WIRE_COLOUR:
        // Element and node each hold a colour, and each is recoloured from its own old value, so a
        // difference in the part outside the index survives.
        access.elem->colour = recoloured(access.elem->colour, value->value.i);
        if (node)
            node->colour = recoloured(node->colour, value->value.i);
        return 1;
    case VN_FCV_WIRE_STATE:
        // The value is a pair, and its second number is the display state. It goes to the element
        // and to the node, because reading prefers the node.
        access.elem->dispState = value->value.pair[1];
        if (node)
            node->display = value->value.pair[1];
        vn_metaHiddenOrShown(vn_modelOf(node));
        return 1;
    default:
        return 1;
    }
}

int VN_schemAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    if (!access)
        return 0;

    // The positions and flags are read straight from the element below, so the schematic must be
    // brought up to date first.
    vn_schematicUpdate();
    // The reset comes before the switch, so the value is cleared even if the id turns out to be
    // unknown. Only the closed state sets a type afterwards; the two positions keep the one the
    // reset leaves.
    vn_valueReset(value);
    switch (access.id) {
    case VN_FCV_SCHEMATIC_X:
        value->value.f = access.elem->schemX;
        return 1;
    case VN_FCV_SCHEMATIC_Y:
        value->value.f = access.elem->schemY;
        return 1;
    case VN_FCV_SCHEMATIC_CLOSED:
        value->type = VN_TYP_INTEGER;
        // The comparison turns the flag's bit into 0 or 1.
        value->value.i = (access.elem->schemFlags & VN_SCHEM_COLLAPSED) != 0;
        return 1;
    default:
        return 0;
    }
}

// Attributes of this group can only be read.
int VN_schemAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *)
{
    return 0;
}

// --- objects with parameters alone

template <class Record>
static int getParam(int (*get)(int, Record *, fcurve *, VN_AttributeValue *), VN_ElemIdentity *elem,
                    VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // Record is deduced from the function that is passed, so callers name no type. An element
    // without a record gives 0 before that function is called; otherwise its result goes through
    // vn_attributeSetEnumeration. No curve is passed.
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    return access && access.elem->data
               ? vn_attributeSetEnumeration(access, get(access.id, access.record<Record>(), nullptr, value))
               : 0;
}

// This overload serves setters without a curve argument and the next one those with it. The
// compiler chooses by the signature of the function passed, so the calls below look alike.
template <class Record>
static int setParam(int (*set)(int, Record *, VN_AttributeValue *), VN_ElemIdentity *elem,
                    VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWrite(elem, index, value);
    return access && access.elem->data ? set(access.id, access.record<Record>(), value) : 0;
}

template <class Record>
static int setParam(int (*set)(int, Record *, fcurve *, VN_AttributeValue *), VN_ElemIdentity *elem,
                    VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWrite(elem, index, value);
    // The setter gets a null curve, as the getters do in getParam().
    return access && access.elem->data ? set(access.id, access.record<Record>(), nullptr, value) : 0;
}

int VN_materialsAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return getParam(VN_materialGetParam, elem, index, value);
}

int VN_materialsAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return setParam(VN_materialSetParam, elem, index, value);
}

int VN_texture2DAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return getParam(VN_text2dGetParam, elem, index, value);
}

int VN_texture2DAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return setParam(VN_text2dSetParam, elem, index, value);
}

int VN_texture3DAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return getParam(VN_text3dGetParam, elem, index, value);
}

int VN_texture3DAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return setParam(VN_text3dSetParam, elem, index, value);
}

static int getStatic(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // Reads by way of vn_attributeStaticGet, which needs only the access, so no getter for a
    // record type has to be passed.
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    return access ? vn_attributeSetEnumeration(access, vn_attributeStaticGet(access)) : 0;
}

int VN_wavesAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return getStatic(elem, index, value);
}

int VN_wavesAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // Waves are read through getStatic() but written through their own setter, so a new attribute
    // has to be known to both routes.
    return setParam(VN_waveSetParam, elem, index, value);
}

// --- cameras and lights: a camera and its interest are two elements with the same record, so whether each is shown is
// read from its own node

static bool isShown(const vn_AttributeAccess &access)
{
    // The node must exist; the callers test it first.
    return access.elem->grafNode->display == VN_SHOW_VISIBLE;
}

static bool setShown(const vn_AttributeAccess &access, bool shown)
{
    // Only this element's node changes, so hiding a camera's interest leaves the camera itself
    // shown.
    access.elem->grafNode->display = shown ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
    // The constant result lets the callers return it as their own success.
    return true;
}

int VN_camerasAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    // The access only chooses the route here: getParam() finds it again from the same arguments. A
    // camera without a node has its visibility read from the record like the other parameters.
    return access && access.id == VN_FCV_CAMERA_VISIBLE && access.elem->grafNode
               ? vn_attributeStoreNumber(access, isShown(access))
               : getParam(VN_camGetParam, elem, index, value);
}

int VN_camerasAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWrite(elem, index, value);
    // Only exactly 1 shows the element; 0, 0.5 and 2 all hide it.
    return access && access.id == VN_FCV_CAMERA_VISIBLE && access.elem->grafNode
               ? setShown(access, VN_getAttrValInFloat(value) == 1.0f)
               : setParam(VN_camSetParam, elem, index, value);
}

int VN_lightsAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    // The record is tested once for all cases, because the light's type is read straight from it.
    if (!access || !access.elem->data)
        return 0;

    switch (access.id) {
    case VN_FCV_LIGHT_VISIBLE:
        return access.elem->grafNode ? vn_attributeStoreNumber(access, isShown(access)) : 0;
    case VN_FCV_LIGHT_TYPE:
        return vn_attributeStoreNumber(access, access.record<light>()->type);
    default:
        return vn_attributeSetEnumeration(access, vn_attributeStaticGet(access));
    }
}

int VN_lightsAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWrite(elem, index, value);
    light *lit = access ? access.record<light>() : nullptr;
    // A missing record, another attribute or a light without a node all go to setParam(), which
    // tests access and record again and gives 0 if either is missing.
    if (!lit || access.id != VN_FCV_LIGHT_VISIBLE || !access.elem->grafNode)
        return setParam(VN_lightSetParam, elem, index, value);

    // Visibility is kept twice, in the light's record and in the node. Both are written so that
    // they agree, while VN_lightsAttrGetValue reads the node.
    lit->visible = vn_valueNumber(value, VN_FORM_SWITCH) != 0;
    return setShown(access, lit->visible);
}

int VN_spotAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return getStatic(elem, index, value);
}

int VN_spotAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // Spots and suns share the setter of the other lights; the id in the access tells it which
    // parameter is meant.
    return setParam(VN_lightSetParam, elem, index, value);
}

int VN_sunAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return getStatic(elem, index, value);
}

int VN_sunAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return setParam(VN_lightSetParam, elem, index, value);
}

// --- the scene: its element has no record, and the settings are global

int VN_scenesAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    // getParam() would refuse the scene for want of a record, so the global VN_defaultControl is
    // passed in its place.
    return access ? vn_attributeSetEnumeration(
                        access, VN_sceneGetParam(access.id, &VN_defaultControl, nullptr, value))
                  : 0;
}

int VN_scenesAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWriteSameType(elem, index, value);
    // The element only finds the attribute: the write goes to the one global control, whichever
    // scene element was given.
    return access ? VN_sceneSetParam(access.id, &VN_defaultControl, nullptr, value) : 0;
}
