/*
 * Translates between the words of a formula and the argument leaves of an expression tree.
 * vn_expReadParameter sends channels to readChannel and gives everything else to ParameterReader,
 * which finds the element first, then the curve type, and last the cluster or shape index that
 * depends on both. If elements needn't exist, the cluster's name stays in the node until
 * vn_expResolve is given the element. A refused parameter yields a null tree and a fault with a
 * message and a place in the text. The functions that write words produce forms that the reader
 * can take back.
 */
#include "core/anim/expression/expression_element.h"

#include <charconv>
#include <stdlib.h>
#include <string.h>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/channel/channel.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/shape.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"

// Each group has three consecutive types for x, y and z.
static bool hasScope(int fcvType)
{
    // Compares ranges, so it depends on the order of the enum: whatever lies between the first
    // scaling type and the last rotation type is included.
    return (fcvType >= VN_FCV_MODEL_SCALING_X && fcvType <= VN_FCV_MODEL_ROTATION_Z) ||
           (fcvType >= VN_FCV_MODEL_TRANSLATION_X && fcvType <= VN_FCV_MODEL_TRANSLATION_Z);
}

static bool readNumber(std::string_view text, int *number)
{
    // The whole text must be a number: "2" is read, but "2a", " 2", an empty text and a value too
    // large for an int are refused.
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), *number);
    return error == std::errc() && end == text.data() + text.size();
}

// Tries the reference as prefix and name, then as a name without prefix, and last by name alone.
// The first hit wins. Returns -1 if there is no current dictionary.
int vn_expFindElement(int chapter, const std::string &reference)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return -1;
    const auto find = [=](const char *prefix, const char *name) {
        return VN_elemdictFindElemByPrjName(dict, chapter, nullptr, prefix, name, nullptr, /*root=*/-1,
                                            vn_expNewObjectsOnly);
    };
    int index = -1;
    // Names and prefixes may contain dashes themselves, so each dash is tried as the separator.
    // "a-b-c" is looked up as "a" with "b-c", then as "a-b" with "c".
    for (size_t dash = reference.find('-'); index < 0 && dash != reference.npos;
         dash = reference.find('-', dash + 1))
        index = find(reference.substr(0, dash).c_str(), reference.c_str() + dash + 1);
    if (index < 0)
        index = find(nullptr, reference.c_str());
    return index >= 0 ? index
                      : VN_elemdictFindElemByNameOnly(dict, chapter, nullptr, reference.c_str(), /*root=*/-1,
                                                      vn_expNewObjectsOnly);
}

// --- clusters

std::string vn_expClusterWord(const kluster *cluster)
{
    // Characters that a word can't hold become '_', so clusters whose names differ only in these
    // get the same word. A cluster without a name gives an empty word.
    std::string word = cluster->name ? cluster->name : "";
    for (char &c : word)
        if (!vn_expIsWordCharacter(c))
            c = '_';
    return word;
}

// Compares the words that formulas use, not the raw names. The first animated cluster with that
// word decides: if its type is wrong, the search ends with an error and doesn't go on to a later
// one. access.second is set only on success.
static VN_exprErrors findCluster(const __VN_Model *model, const char *name, VN_ExpArgNode *arg)
{
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next) {
        if (!cluster->anim || vn_expClusterWord(cluster) != name)
            continue;
        // Weights need a weighted cluster, and interpolation needs one that isn't weighted.
        const bool weighted = cluster->anim->kind == VN_SHAPES_WEIGHTED;
        if (weighted != (arg->fcvType == VN_FCV_CLUSTER_WEIGHTS))
            return VN_EXPRERR_CLUSTER_TYPE;
        // Weights count from 0: with 3 keys, 2 is the last one accepted.
        if (weighted && arg->access.first >= cluster->anim->nbKeys)
            return VN_EXPRERR_FCURVE_ID;
        arg->access.second = vn_indexOf(vn_elementOf(cluster));
        return VN_EXPRERR_NONE;
    }
    return VN_EXPRERR_CLUSTER_NAME;
}

// Completes a node that was read before its element was known. A cluster name kept by readCluster
// is turned into an index here; a node without one just gets its chapter and element.
void vn_expResolve(VN_ExpArgNode *arg, int chapter, int index)
{
    arg->chapter = chapter;
    arg->elemIndex = index;
    if (!arg->clusterName)
        return;

    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), chapter, index);
    if (chapter == chapters::models && elem && elem->data) {
        // Remains -1 if the cluster isn't found. That gives a warning only, and the node keeps its
        // new element.
        arg->access.second = -1;
        const VN_exprErrors error = findCluster(vn_modelOf(elem), arg->clusterName, arg);
        if (error != VN_EXPRERR_NONE)
            VN_statusDisplayMessage(VN_exprGetErrorMsg(error), VN_SEVERITY_WARNING);
    }
    // Dropped even after a failure, so a later call changes the element but doesn't look for the
    // cluster again.
    free(arg->clusterName);
    arg->clusterName = nullptr;
}

// --- values of effects

static int typeOf(std::string_view name)
{
    // Only the part before the first '_' names the type; the rest is a cluster or an index.
    // Without '_' the whole name is used.
    return VN_attdictGetFcurveFromName(&VN_ATD, std::string(name.substr(0, name.find('_'))).c_str());
}

// Whether the name could also mean another parameter; then "CUS" is put before it.
static bool needsMark(std::string_view name)
{
    return typeOf(name) >= 0 || name.starts_with("CUS");
}

// A name that begins with "CUS" itself gets a second mark, because findType strips one: "CUSbend"
// is written "CUSCUSbend" and read back as "CUSbend". "etrny_2" is marked too, as typeOf would see
// "etrny" in it.
std::string vn_expCustomWord(const char *name)
{
    return needsMark(name) ? "CUS" + std::string(name) : name;
}

// --- parameters in formulas

namespace
{
class ParameterReader
{
  public:
    ParameterReader(const vn_ExpToken &parameter, VN_ChapKind chapterKind, const vn_ExpNames &names,
                    VN_ExpArgNode *argument, vn_ExpFault *reportedFault)
        : token(parameter), kind(chapterKind), elementsMustExist(names.elementsMustExist), arg(argument),
          fault(reportedFault)
    {
        arg->chapter = VN_cid.id[kind];
        // -2 means that no element was looked up, while -1 stands for "this". Both are below 0, so
        // model() gives null for them.
        arg->elemIndex = -2;
    }

    // Fills the node step by step and stops at the first fault. The order matters: custom values
    // need the element, and the checks on scope and access need the curve type.
    bool read()
    {
        if (token.scope != vn_ExpScope::None && kind != VN_CHAP_MODELS)
            return refuse(".G or .L not allowed for this type of element.", token.element);
        // typeOf would cut such a name down to nothing.
        if (!token.name.empty() && token.name[0] == '_')
            return refuse("Unknown parameter", token.name);
        // "this" is special only in query mode; otherwise it is looked up like any other name.
        if (VN_queryMode && token.element == "this") {
            arg->elemIndex = -1;
            arg->isThis = 1;
        } else if (elementsMustExist && !findElement())
            return refuse("Unknown element", token.element);
        if (!token.name.empty() && !findType())
            return false;
        if (token.scope != vn_ExpScope::None && !hasScope(arg->fcvType))
            return refuse(".G or .L not allowed for the given parameter.", token.name);
        // 1 for .G, 0 for .L or no scope. For clusters and shapes, readAccess puts an index or -1
        // here instead.
        arg->access.first = token.scope == vn_ExpScope::Global;
        if (arg->isThis)
            return true;

        if (kind == VN_CHAP_MODELS)
            return readAccess();
        // Reached for chapters other than models. refuse() returns false, so as the last operand
        // it both reports the fault and makes the result false.
        return !elementsMustExist || token.name.empty() ||
               VN_fcvGetChapidFromType(arg->fcvType) == arg->chapter ||
               refuse("Fcurve doesn't correspond to element type", token.name);
    }

  private:
    // The location is a view into the formula's text, not a copy, so that text must live as long
    // as the fault is used.
    bool refuse(const char *message, std::string_view location)
    {
        *fault = {message, location};
        return false;
    }

    bool findElement()
    {
        const int index = vn_expFindElement(arg->chapter, std::string(token.element));
        if (index < 0)
            return false;

        arg->elemIndex = headOfPair(index);
        return true;
    }

    // The curves of a camera or light belong to the element of its interest.
    int headOfPair(int index) const
    {
        const int relation = kind == VN_CHAP_CAMERAS  ? VN_REL_CAMERA_PAIR
                             : kind == VN_CHAP_LIGHTS ? VN_REL_LIGHT_PAIR
                                                      : 0;
        // Chapters without pairs have relation 0 and return index unchanged. So does a camera or
        // light for which no forward pair relation is found.
        int head = index;
        if (relation && !VN_elemdictFindRelatedElem(
                            vn_currentDict(), VN_elemdictGetElem(vn_currentDict(), arg->chapter, index),
                            VN_FORWARD, VN_RELGR_TRANSFO, relation, arg->chapter, nullptr, &head))
            return index;
        return head;
    }

    // Known curve types come first; a name that isn't one, or that carries the mark, is taken as a
    // custom value. The size test keeps a plain "CUS" from being stripped to an empty name.
    bool findType()
    {
        const bool marked = token.name.size() > 3 && token.name.starts_with("CUS");
        if (!marked)
            arg->fcvType = typeOf(token.name);
        if (!marked && arg->fcvType >= 0)
            return true;

        arg->fcvType = VN_FCV_CUSTOM_VALUE;
        const std::string fullName(token.name), bare = marked ? fullName.substr(3) : fullName;
        if (elementsMustExist)
            return findCustomValue(bare);
        // With no element to check against, the mark is removed only if vn_expCustomWord would
        // have put it there. "CUSetrny" is stored as "etrny", but "CUSbend" stays whole if "bend"
        // isn't a parameter, since the letters may belong to the name.
        VN_strSet(&arg->name, needsMark(bare) ? bare.c_str() : fullName.c_str());
        return true;
    }

    // Custom values exist only on models with the custom icon role. Their names come from the
    // attribute group of the effect's class, and only animatable attributes count.
    bool findCustomValue(const std::string &name)
    {
        __VN_Model *icon = model();
        if (!icon || icon->role != VN_ALGO_CUS_ICON)
            return refuse("Unknown parameter", token.name);

        char *path = nullptr;
        __VN_AttribGroup *group =
            VN_cusEffectClassGetPathname(icon, &path) ? VN_attdictGetAttGrpByPath(&VN_ATD, path) : nullptr;
        free(path);
        if (!group || VN_attdictAttGrpGetNbAnimatableAttribs(&VN_ATD, group) == 0)
            return refuse("", token.name);
        // Passing the previous attribute yields the next one; null starts the walk and also ends
        // it.
        for (VN_Attribute *attrib = nullptr; (attrib = VN_attdictAttGrpGetAttrib(&VN_ATD, group, attrib));)
            if (VN_attdictAttributeIsAnimatable(attrib) && name == attrib->name) {
                VN_strSet(&arg->name, attrib->name);
                return true;
            }
        return refuse("Unknown parameter", token.name);
    }

    // Null if elements aren't looked up, and for other chapters
    __VN_Model *model() const
    {
        // Callers treat null differently: the shape checks are skipped without a model, while a
        // custom value or a cluster that must exist is refused.
        const __VN_Elem *elem = kind == VN_CHAP_MODELS && arg->elemIndex >= 0
                                    ? VN_elemdictGetElem(vn_currentDict(), arg->chapter, arg->elemIndex)
                                    : nullptr;
        return vn_modelOf(elem);
    }

    bool readAccess()
    {
        switch (arg->fcvType) {
        case VN_FCV_CLUSTER_INTERPOLATION:
        case VN_FCV_CLUSTER_WEIGHTS:
            return readCluster();
        case VN_FCV_SHAPE_INTERPOLATION:
            return checkShapes();
        case VN_FCV_SHAPE_WEIGHTS:
            return readShape();
        default:
            return true;
        }
    }

    // Reads "name_cluster", or "name_cluster_2" for a weight
    bool readCluster()
    {
        const char *const mismatch = "Information doesn't match the type of cluster parameter.";
        const size_t start = token.name.find('_');
        std::string_view name = start == token.name.npos ? "" : token.name.substr(start + 1);
        // Clears the scope value that read() stored; -1 means that neither the weight nor the
        // cluster is known yet.
        arg->access = {-1, -1, 0};
        if (arg->fcvType == VN_FCV_CLUSTER_WEIGHTS) {
            // A cluster's word may contain '_', so the type ends at the first one and the weight
            // starts after the last. From "name_left_arm_2" come the cluster "left_arm" and weight
            // 2.
            const size_t end = name.rfind('_');
            if (end == name.npos || !readNumber(name.substr(end + 1), &arg->access.first))
                return refuse(mismatch, token.name);
            name = name.substr(0, end);
        }
        if (name.empty())
            return refuse(mismatch, token.name);

        const std::string word(name);
        // The cluster can't be checked yet, so its word is left for vn_expResolve, which also
        // tests its type and the weight.
        if (!elementsMustExist) {
            VN_strSet(&arg->clusterName, word.c_str());
            return true;
        }
        const __VN_Model *owner = model();
        const VN_exprErrors error = owner ? findCluster(owner, word.c_str(), arg) : VN_EXPRERR_CLUSTER_NAME;
        return error == VN_EXPRERR_NONE || refuse(VN_exprGetErrorMsg(error), token.name);
    }

    // Interpolation is accepted only if the model's shapes aren't weighted and the shape element
    // already has an interpolation curve. Without a model, nothing is checked.
    bool checkShapes()
    {
        arg->access.first = -1;
        __VN_Model *owner = model();
        if (!owner)
            return true;
        if (owner->shapeInterp == VN_SHAPES_WEIGHTED)
            return refuse("Parameter doesn't match the interpolation type.", token.name);
        __VN_Elem *shapes = VN_edGetElemFromShape(owner, nullptr);
        return (shapes && VN_edFindFcv(shapes, VN_RELGR_PARAM, VN_ATTR_SHAPE_INTERPOLATION)) ||
               refuse("No shape exists for this model.", token.name);
    }

    // Reads "name_2"
    bool readShape()
    {
        const __VN_Model *owner = model();
        if (owner && owner->shapeInterp != VN_SHAPES_WEIGHTED)
            return refuse("Parameter doesn't match the interpolation type.", token.name);
        // Everything after the first '_' must be the number, so "name_2_1" is refused.
        const size_t start = token.name.find('_');
        if (start == token.name.npos || !readNumber(token.name.substr(start + 1), &arg->access.first))
            return refuse("Information doesn't match the type of shape parameter.", token.name);
        // The highest weight is nbdef - 2: with an nbdef of 4, the numbers 0 to 2 are accepted.
        // Without a model the range stays unchecked.
        return !owner || (arg->access.first >= 0 && arg->access.first < owner->nbdef - 1) ||
               refuse("Invalid sub fcurve id.", token.name);
    }

    // Held by reference, like the node and the fault behind their pointers, so the reader must not
    // outlive the call that creates it.
    const vn_ExpToken &token;
    const VN_ChapKind kind;
    const bool elementsMustExist;
    VN_ExpArgNode *const arg;
    vn_ExpFault *const fault;
};
} // namespace

// A null message serves as the sign of success, and is what the fault holds afterwards. A target
// is written to, so it can't be an input DOF; a value that is read can't be an output DOF.
static vn_ExpTree readChannel(const vn_ExpToken &token, bool isTarget, vn_ExpFault *fault)
{
    int driver = 0, dof = 0;
    *fault = {nullptr, token.element};
    if (!VN_chnMatchNames(std::string(token.element).c_str(), std::string(token.name).c_str(), &driver, &dof))
        fault->message = "No such driver name or dof name";
    else if (isTarget && VN_chnGetDofType(driver, dof) == VN_CHN_INPUT)
        fault->message = "Cant use input DOF here";
    else if (!isTarget && VN_chnGetDofType(driver, dof) == VN_CHN_OUTPUT)
        fault->message = "Cant use output DOF here";
    if (fault->message)
        return nullptr;

    vn_ExpTree tree = vn_expNewLeaf(VN_EXPNOP_CHANNEL);
    tree->leaf->data.pair[0] = driver;
    tree->leaf->data.pair[1] = dof;
    return tree;
}

// Without a list of names, parameters are numbered in the order in which they are read. With one,
// the number is the position in the list, so an element used twice gets the same number both
// times. "this" takes a running number in query mode.
static int numberOf(const vn_ExpToken &token, vn_ExpNames *names)
{
    const int next = names->nextNumber++;
    if (!names->argNames || (VN_queryMode && token.element == "this"))
        return next;

    // The list ends with a null pointer. For the names "a" and "b", the element "b" gives 1.
    for (int i = 0; names->argNames[i]; ++i)
        if (token.element == names->argNames[i])
            return i;
    vn_printMessage(VN_SEVERITY_WARNING, "Invalid arg %s", std::string(token.element).c_str());
    return next;
}

vn_ExpTree vn_expReadParameter(const vn_ExpToken &token, VN_ChapKind kind, vn_ExpRole role,
                               vn_ExpNames *names, vn_ExpFault *fault)
{
    // Channels return here and so take no argument number.
    if (kind == VN_CHAP_SETUP_CHANNELS)
        return readChannel(token, role == vn_ExpRole::Target, fault);

    vn_ExpTree tree = vn_expNewLeaf(VN_EXPNOP_ARG);
    VN_ExpArgNode *arg = tree->leaf->data.arg;
    if (!ParameterReader(token, kind, *names, arg, fault).read())
        return nullptr;
    // An element without a parameter is accepted only as an argument.
    if (arg->fcvType == 0 && role != vn_ExpRole::Argument) {
        *fault = {"A function curve must be specified", token.element};
        return nullptr;
    }

    // Custom values share one curve type and are told apart by arg->name, so they get a leaf kind
    // of their own.
    if (arg->fcvType == VN_FCV_CUSTOM_VALUE)
        tree->leaf->kind = VN_EXPNOP_NAMED_ARG;
    // Done last, so that a refused parameter doesn't use up a number.
    arg->argNumber = numberOf(token, names);
    return tree;
}

// Writes the element as formulas refer to it, with the word for its chapter in front. Models get
// no such word, so kind stays empty for them. The element and its list node must exist.
std::string vn_expElementReference(int chapter, const __VN_Elem *elem)
{
    char kind[vn_expKindSize] = "", name[1024];
    if (chapter != chapters::models)
        VN_getObjTypeFromChapid(chapter, kind);
    VN_dbFormatPrefixName(name, elem->listNode->prefix, elem->listNode->name);
    return std::string(kind) + name;
}
