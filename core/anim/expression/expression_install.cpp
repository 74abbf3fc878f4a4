// Adds expressions to the current scene as elements, and removes them with the elements that they drive or read.

#include <stdlib.h>
#include <string.h>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"

// Gives the group under which a relation is filed, for the target as well as for each argument.
// Removal searches by group, so a group returned here has to be in `groups` below to be found
// again.
int vn_exprRelationGroup(int fcvType)
{
    switch (fcvType) {
    case 0: // the element without a parameter: its position
        return VN_RELGR_TRANSFO;
    case VN_FCV_SHAPE_INTERPOLATION:
    case VN_FCV_SHAPE_WEIGHTS: // the geometry depends on the element that has their curves
        return VN_RELGR_GEOM;
    case VN_FCV_CUSTOM_VALUE:
        return VN_attdictGetGroupCustomFcurve();
    default:
        return VN_fcvGetRelGrpFromType(fcvType);
    }
}

// --- elements

static int chapterOf(VN_ChapKind kind)
{
    return VN_cid.id[kind];
}

// All expressions of a scene are saved in one file, which has an element of its own.
static int addElement(VN_ElemDict *dict, VN_Expression *expression, const char *name)
{
    const int chapter = chapterOf(VN_CHAP_EXPRESSIONS);
    // The element of the file is made along with the first formula, before it. It keeps no
    // expression and doesn't get the level set below.
    if (VN_elemlistCountValidElems(&dict->chapters[chapter]) == 0)
        VN_elemdictAddElem(dict, chapter, vn_dbListNodeNamed(nullptr, "express_file"));

    const int index = VN_elemdictAddElem(dict, chapter, vn_dbListNodeNamed(nullptr, name), expression);
    // Level 1 tells formulas from the element of their file; VN_edDisposeExpression relies on it
    // to see whether any formula is left.
    if (__VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index))
        elem->hierLevel = 1;
    return index;
}

// Clears the pointer as well, since other code takes a null `data` to mean that the element has no
// formula to free.
static void freeExpression(__VN_Elem *elem)
{
    vn_expDispose(vn_expressionOf(elem));
    elem->data = nullptr;
}

static void replaceExpression(VN_ElemDict *dict, __VN_Elem *elem, VN_Expression *expression, const char *name)
{
    // The same expression may be installed again after a change; freeing it then would leave the
    // element with a dead pointer.
    if (elem->data != expression)
        freeExpression(elem);
    elem->data = expression;
    VN_elemdictSetDirty(elem, /*dirty=*/1);
    // A name that is taken doesn't undo the replacement: the new formula is in place under the
    // former name, and the user gets a warning.
    if (strcmp(elem->listNode->name, name) != 0 &&
        !VN_elemdictChangeName(dict, chapterOf(VN_CHAP_EXPRESSIONS), elem, elem->listNode->prefix, name))
        vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" is taken: the formula is still \"%s\".", name,
                        elem->listNode->name);
}

// Removes the element of a formula, and the whole list once no formula is left in it. Gives 0 only
// if there is no such element. It doesn't touch relations, so vn_expUninstall removes those first.
int VN_edDisposeExpression(int index)
{
    VN_ElemDict *dict = vn_currentDict();
    const int chapter = chapterOf(VN_CHAP_EXPRESSIONS);
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    if (!elem)
        return 0;

    if (elem->data) {
        freeExpression(elem);
        vn_elemdictFreeElement(dict, chapter, index);
    } else { // its file couldn't be read, so undo needs the element itself
        VN_elemdictElementSetDeleteFlag(dict, elem, chapter, index, /*del=*/1);
    }

    VN_ElemList *list = &dict->chapters[chapter];
    // A single deleted element keeps the whole list, since disposing of the list would take that
    // element with it.
    for (int i = 0; i < list->nbElems; ++i)
        if (list->elems[i]->deleteState == VN_ELEM_DELETED) // undo may need it
            return 1;
    for (__VN_Elem *elem : vn_liveElements(list))
        if ((elem->data && elem->hierLevel > 0) || elem->standIn) // others may still belong to the file
            return 1;
    VN_elemlistDisposeElements(list, /*keepSelectedNodes=*/0);
    return 1;
}

// --- relations

namespace
{
// Adds the relations from the target to the expression and to all that it reads
class Link
{
  public:
    // Draws one new serial number, which all relations added through this object share. It ties
    // them together as one expression, so that they can be found and removed as a whole.
    Link(VN_ElemDict *current, const VN_ExpArgNode *driven)
        : dict(current), target(driven), group(vn_exprRelationGroup(driven->fcvType)),
          serial(VN_elemdictGetRelSerialNumber())
    {
    }

    void addExpression(int index, VN_ExprRelData *data)
    {
        // Has to be called before addArgument: vn_expUninstall takes the first relation of the
        // serial number to find the expression. This relation has the target's group at both ends.
        add(chapterOf(VN_CHAP_EXPRESSIONS), index, group, data);
    }

    void addArgument(const VN_ExpArgNode *arg)
    {
        add(arg->chapter, arg->elemIndex, vn_exprRelationGroup(arg->fcvType), vn_expNewRelData(arg));
    }

    // Gives the first relation with this serial number, which is the one to the expression, or
    // null if none could be added.
    VN_ARelation *find() const
    {
        return VN_elemdictSetRelToSerialid(dict, VN_elemdictGetElem(dict, target->chapter, target->elemIndex),
                                           VN_REL_EXPRESSION_LINK, serial, VN_FORWARD);
    }

  private:
    void add(int chapter, int index, int otherGroup, VN_ExprRelData *data)
    {
        // Once added, the relation keeps the data. If adding fails nothing else refers to it, so
        // it is freed here.
        if (!VN_elemdictAddSerialRelation(dict, &VN_RD, target->chapter, chapter, group, otherGroup,
                                          target->elemIndex, index, VN_REL_EXPRESSION_LINK, serial,
                                          /*rule=*/1, /*position=*/0, data, /*active=*/1, /*checkFanout=*/0))
            VN_exprRelDataDispose(data);
    }

    VN_ElemDict *const dict;
    const VN_ExpArgNode *const target;
    const int group, serial;
};
} // namespace

// Installs a formula on its target. A negative index adds a new element, any other replaces the
// formula of that element. The element then holds the expression. If `name` is given but points to
// null, it receives a copy of the chosen name, which the caller has to free.
VN_ARelation *VN_edElementSetExpression(VN_Expression *expression, char **name, int index, bool isRestored)
{
    VN_ElemDict *dict = vn_currentDict();
    VN_ExpArgNode *target = expression ? vn_expTargetOf(expression) : nullptr;
    const __VN_Elem *driven = target ? VN_elemdictGetElem(dict, target->chapter, target->elemIndex) : nullptr;
    __VN_Elem *former = index < 0 ? nullptr : VN_elemdictGetElem(dict, chapterOf(VN_CHAP_EXPRESSIONS), index);
    // All checks come before the first change, so on null here the scene is as before and the
    // expression still belongs to the caller.
    if (!driven || driven->deleteState != VN_ELEM_LIVE || (index >= 0 && !former) || !VN_addInDictionary)
        return nullptr;

    const char *wanted = name ? *name : nullptr;
    // Works on a copy, so the caller's text stays as it is. If no valid name results, a replaced
    // formula keeps its name and a new one gets a generated name.
    char *checked = VN_dbnameCheckValidity(stringCopy(wanted), /*isPrefix=*/0);
    if (former) {
        replaceExpression(dict, former, expression, checked ? checked : former->listNode->name);
    } else {
        const char *given =
            checked ? checked : VN_elemdictGetNewName(dict, chapterOf(VN_CHAP_EXPRESSIONS), "expr");
        if (name && !wanted)
            *name = stringCopy(given);
        // The link below needs the index of the new element.
        index = addElement(dict, expression, given);
    }
    // Only now, since the name passed on above may be this very text.
    free(checked);

    // Files name the relations of an expression by the numbers of its arguments.
    Link link(dict, target);
    link.addExpression(index, vn_exprInitRelData(expression, /*noTarget=*/0));
    // The target has number 0 and the arguments count from 1 in the order in which they are
    // visited. That order must stay the same, or saved numbers would mean other arguments.
    int count = target->argNumber = 0;
    vn_expEachArgument(expression, [&](VN_ExpArgNode *arg) {
        arg->argNumber = ++count;
        link.addArgument(arg);
    });
    // A formula that reads nothing, such as one that assigns a constant, gets a relation from the
    // target to itself instead.
    if (count == 0)
        link.addArgument(target);
    // Held chains below the target move with it
    if (!isRestored && target->chapter == chapterOf(VN_CHAP_MODELS) &&
        vn_exprRelationGroup(target->fcvType) == VN_RELGR_TRANSFO)
        vn_invKinInvalidateFollowers(vn_modelOf(driven));
    return link.find();
}

// The groups that the two functions at the end search. An expression filed under another group
// would be left behind by them.
static constexpr int groups[] = {VN_RELGR_PARAM, VN_RELGR_TRANSFO, VN_RELGR_GEOM, VN_RELGR_RENDER,
                                 VN_RELGR_OTHER};

// The first of an expression's relations leads to its own element.
bool vn_expUninstall(VN_ElemDict *dict, __VN_Elem *target, int chapter, int index, int serial)
{
    // Null if the target has no relation with this serial number; the steps that need it are then
    // skipped.
    VN_ARelation *rel = VN_elemdictSetRelToSerialid(dict, target, VN_REL_EXPRESSION_LINK, serial, VN_FORWARD);
    // Kept in a variable because the relation itself is gone when the expression is disposed of.
    const int expressionIndex = rel && rel->chapter == chapterOf(VN_CHAP_EXPRESSIONS) ? rel->elem : -1;
    // Has to happen before the relations are removed, since the data of this one is needed to
    // restore the value.
    if (expressionIndex >= 0 && rel->data && dict == vn_currentDict())
        vn_exprRestoreUsersValue(target, *static_cast<const VN_ExprRelData *>(rel->data));
    if (rel && rel->fcvElem >= 0)
        vn_edRemoveSwitchCurve(rel, target->data, chapter);
    // Removes all relations of the expression at once, those to its arguments included. On false
    // nothing was removed, and callers must stop, or they would find the same relation again.
    if (!VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapter, index, VN_REL_EXPRESSION_LINK, serial))
        return false;
    if (expressionIndex >= 0)
        VN_edDisposeExpression(expressionIndex);
    return true;
}

void VN_edRemoveElemExpressions(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index)
{
    // The user's values stay, so that the rest of a command can change them.
    const vn_WithUsersValues users(dict, elem ? elem->data.object : nullptr);
    // Each turn searches from the beginning, since the former turn removed the relation it found.
    // The serial number comes from the relation at which the search has just stopped. A failed
    // removal ends the loop for this group.
    for (const int group : groups)
        while (VN_elemdictFindRelatedElem(dict, elem, VN_FORWARD, group, VN_REL_EXPRESSION_LINK,
                                          /*chapter=*/-1, nullptr, nullptr) &&
               vn_expUninstall(dict, elem, chapter, index,
                               VN_elemdictGetCurRelation(dict, elem, VN_FORWARD, group)->serial)) {
        }
}

// Removes each expression that reads this element, also if it reads others besides, because it
// can't be evaluated without one of its arguments.
void VN_edRemoveExpressionsFromArg(VN_ElemDict *dict, __VN_Elem *elem)
{
    for (const int group : groups) {
        int chapter = -1, index = -1;
        // Searches backwards, so each turn may give another target, with its own chapter and index
        // for the removal.
        while (__VN_Elem *target =
                   VN_elemdictFindRelatedElem(dict, elem, VN_BACKWARD, group, VN_REL_EXPRESSION_LINK,
                                              /*chapter=*/-1, &chapter, &index))
            if (!vn_expUninstall(dict, target, chapter, index,
                                 VN_elemdictGetCurRelation(dict, elem, VN_BACKWARD, group)->serial))
                break;
    }
}
