// Finds the expressions that drive an element, and copies them to others

#include <stdlib.h>
#include <string.h>

#include <string>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/expression/expression_text.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Calls visit(relation, data) for the relations to expressions that drive the element
template <class Visit>
static void eachDrivingRelation(const __VN_Elem *elem, Visit visit)
{
    // Both the chapter and the data are tested, so that visitors can use the relation's data
    // without a null check of their own.
    for (const VN_ARelation &rel : vn_relations(elem->forward)) {
        if (rel.id == VN_REL_EXPRESSION_LINK && rel.chapter == chapters::expressions && rel.data)
            visit(rel, *static_cast<const VN_ExprRelData *>(rel.data));
    }
}

// True if at least one expression drives an attribute from first to last, both included. The
// driving relation stores a curve type, so it is translated to an attribute before the comparison.
bool vn_isDrivenByFormula(const __VN_Elem *elem, int first, int last)
{
    bool driven = false;
    eachDrivingRelation(elem, [&](const VN_ARelation &, const VN_ExprRelData &data) {
        // Starts at -1, so that a type for which the call sets no attribute stays outside a range
        // that begins at 0 or higher.
        int attribute = -1, rule, component;
        VN_fcvGetRelInfo(data.fcvType, &attribute, &rule, &component);
        driven |= attribute >= first && attribute <= last;
    });
    return driven;
}

// One expression on the curve type that passes the test is enough, even if others on the same type
// fail it. A relation whose expression element is gone or has no data doesn't count.
bool vn_exprReplaces(const __VN_Elem *elem, int fcvType)
{
    bool replaces = false;
    eachDrivingRelation(elem, [&](const VN_ARelation &rel, const VN_ExprRelData &data) {
        const __VN_Elem *formula = vn_elementAt(vn_currentDict(), rel);
        replaces |= data.fcvType == fcvType && formula && formula->data &&
                    !vn_expChangesItsValue(vn_expressionOf(formula));
    });
    return replaces;
}

// On entry *count is the capacity of types and *access, on return the number of entries filled.
// The returned array can be a new one, so callers must go on with the result and not with the
// pointer they passed. An fcvType of -1 takes the curves of every type. The entries of *names
// point into the relations' data and aren't copies.
int *VN_getExprFcurveUsed(__VN_Elem *elem, int *count, int *types, const char ***names,
                          VN_FcvAccessInfo **access, int fcvType)
{
    int wanted = 0;
    const auto eachWanted = [&](auto visit) {
        eachDrivingRelation(elem, [&](const VN_ARelation &, const VN_ExprRelData &data) {
            if (fcvType == -1 || data.fcvType == fcvType)
                visit(data);
        });
    };
    eachWanted([&](const VN_ExprRelData &) { ++wanted; });
    // Both arrays are replaced together, which keeps one capacity valid for the two. With room for
    // 2 and 3 wanted, both are freed and allocated for 3; the old contents aren't kept.
    if (wanted > *count || !types || !*access) {
        free(types);
        free(*access);
        types = static_cast<int *>(VN_calloc(wanted, sizeof *types));
        *access = static_cast<VN_FcvAccessInfo *>(VN_calloc(wanted, sizeof **access));
    }
    if (names)
        *names = static_cast<const char **>(VN_calloc(wanted, sizeof **names));

    *count = 0;
    // Uses the same filter as the counting pass, so the entries written can't outnumber those
    // allocated.
    eachWanted([&](const VN_ExprRelData &data) {
        types[*count] = data.fcvType;
        (*access)[*count] = data.access;
        if (names)
            (*names)[*count] = data.customName;
        ++*count;
    });
    return types;
}

// --- copying

// Parses the formula again with another element as its target. Where the formula reads the value that it drives, the
// copy reads that of the new target: "ball.etrny += 2" is "ball.etrny = ball.etrny + ( 2 )" after a load
static VN_Expression *retarget(const VN_Expression *expression, const __VN_Elem *target, int chapter)
{
    // Joins the new element with the parameter of the old target. This text stands in wherever the
    // formula reads the value that it drives.
    const std::string driven =
        vn_expElementReference(chapter, target) + "." + vn_expParameterText(vn_expTargetOf(expression));
    const auto textOf = [&](const expr_node *node) {
        return vn_expText(expression, node, VN_ARGTYPE_ELEMENT, VN_EXPRVAR_NAME, driven);
    };
    const std::string text = textOf(expression->root);

    std::vector<std::string> texts;
    // All texts are stored before a pointer is taken to one of them. Growing the vector moves its
    // strings, and a short string keeps its characters inside itself, so earlier pointers would
    // dangle.
    for (int i = 0; i < expression->nbVars; ++i)
        texts.push_back(textOf(expression->vars[i].tree));
    std::vector<VN_ExpVarDef> vars;
    for (int i = 0; i < expression->nbVars; ++i)
        vars.push_back({expression->vars[i].name, texts[i].data()});

    // Stays null if the text is refused; VN_copyElemExpression then leaves this expression out.
    VN_Expression *copy = nullptr;
    const int nbVars = expression->nbVars;
    if (VN_validCustomExpress(text.c_str(), vars.data(), nbVars, nullptr, /*elementsMustExist=*/1))
        vn_printMessage(VN_SEVERITY_WARNING, "Expression invalide(%s)!", text.c_str());
    else
        VN_genCusExprParsingTree(text.c_str(), vars.data(), nbVars, &copy, /*elementsMustExist=*/1, nullptr);
    return copy;
}

// Tells whether the element already has an expression on the parameter that arg names. For weights
// and cluster interpolation the indices must agree too: an expression on weight 1 doesn't block a
// copy for weight 2.
static bool isDriven(const __VN_Elem *elem, const VN_ExpArgNode &arg)
{
    // For other types access isn't compared. There, first can hold the .G mark, and a global and a
    // local form count as the same parameter.
    const bool isIndexed = arg.fcvType == VN_FCV_SHAPE_WEIGHTS || arg.fcvType == VN_FCV_CLUSTER_WEIGHTS ||
                           arg.fcvType == VN_FCV_CLUSTER_INTERPOLATION;
    bool driven = false;
    eachDrivingRelation(elem, [&](const VN_ARelation &, const VN_ExprRelData &data) {
        const bool sameAccess =
            data.access.first == arg.access.first && data.access.second == arg.access.second;
        const bool sameName = !arg.name || (data.customName && strcmp(data.customName, arg.name) == 0);
        driven |= data.fcvType == arg.fcvType && (!isIndexed || sameAccess) && sameName;
    });
    return driven;
}

// Returns false and removes the expression if it would close a cycle.
static bool install(VN_ElemDict *dict, VN_Expression *expression, int chapter, int index)
{
    // Adds it behind the others
    VN_elemdictResetCurrFlag(VN_elemdictGetElem(dict, chapter, index), VN_REL_EXPRESSION_LINK);
    const VN_ARelation *rel = VN_edElementSetExpression(expression, nullptr, /*index=*/-1);
    // The cycle can only be found with the relation in place, so the expression is attached first
    // and taken out again if the test fails.
    if (!rel || !vn_elemdictClosesCycle(&VN_RD, dict, VN_elemdictGetElem(dict, chapter, index)))
        return true;

    // Read now, because rel must not be used once its relation is removed.
    const int element = rel->elem;
    // The serial number picks out this one relation; the target can have others with the same id.
    VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapter, index, VN_REL_EXPRESSION_LINK, rel->serial);
    VN_edDisposeExpression(element);
    return false;
}

// Returns nonzero if at least one copy was dropped because it would close a cycle; the other
// copies stay. Expressions that can't be parsed again, or whose parameter the target already has
// driven, are passed over without affecting the result.
int VN_copyElemExpression(__VN_Elem *source, __VN_Elem *target, int targetIndex, int targetChapter)
{
    VN_ElemDict *dict = vn_currentDict();
    std::vector<int> expressions;
    eachDrivingRelation(
        source, [&](const VN_ARelation &rel, const VN_ExprRelData &) { expressions.push_back(rel.elem); });

    std::vector<VN_Expression *> copies; // collected first, since several may add to the same parameter
    for (const int index : expressions) {
        const __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::expressions, index);
        VN_Expression *original = vn_expressionOf(elem);
        VN_Expression *copy =
            original && vn_expTargetOf(original) ? retarget(original, target, targetChapter) : nullptr;
        if (copy && isDriven(target, *vn_expTargetOf(copy)))
            vn_expDispose(copy);
        else if (copy)
            copies.push_back(copy);
    }

    // Must come before the copies are installed, since they add the very relation that is tested
    // for here. A target that already has expressions keeps its values.
    if (!copies.empty() &&
        !VN_elemdictRelationCheck(dict, target, VN_FORWARD, VN_REL_EXPRESSION_LINK, /*chapter=*/-1))
        vn_exprCopyUsersValues(source, target);
    bool hasCycles = false;
    // The |= doesn't short-circuit, so the remaining copies are still installed after one has
    // failed.
    for (VN_Expression *copy : copies)
        hasCycles |= !install(dict, copy, targetChapter, targetIndex);
    return hasCycles;
}
