/*
 * Lets callers of the scene API create, change, print, inspect and evaluate the formulas that
 * drive tracks of elements. Calls that take an expression handle go through withExpression, which
 * refuses nulls, makes the scene current and has findInstalled follow the relations from the
 * expression to its target and back. New texts pass refuseFormula and parse, are installed, and
 * are then checked for cycles, since that check works on what is installed; a cycle therefore
 * means undoing the installation. Lists whose length differs from the caller's count are filled as
 * far as they fit and reported with QLN_ERR_COUNT.
 */
#include "sceneapi/expression.h"

#include <string.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/system/temporary_value.h"
#include "sceneapi/accessor.h"
#include "sceneapi/caller_text.h"
#include "sceneapi/types.h"

// The line is a parameter because __LINE__ has to expand at the failing place; written in here it
// would give the same number for every failure.
static int internalError(int line)
{
    return VN_error(VN_ERR_INTERNAL, "build/express", line);
}

using Text = std::unique_ptr<char, decltype(&free)>;

// --- How an expression is stored in the scene: its target has a relation to it and one to each element that it reads,
// all with the same serial number

static std::vector<VN_ARelation *> links(const VN_Relations &side)
{
    // The result points at the relations themselves, not at copies. The pointers can be used to
    // change a link, but must not be used once that link has been removed.
    std::vector<VN_ARelation *> result;
    for (VN_ARelation &relation : vn_relations(side))
        if (relation.id == VN_REL_EXPRESSION_LINK)
            result.push_back(&relation);
    return result;
}

static bool leadsToExpression(const VN_ARelation *link)
{
    return link->chapter == chapters::expressions;
}

// The track that the link drives or reads
static std::string trackOf(const VN_ARelation *link)
{
    const auto *data = static_cast<const VN_ExprRelData *>(link->data);
    // Custom tracks carry their own name, the others get theirs from the type. A link without data
    // or name counts as the empty track name, because building a std::string from null is
    // undefined.
    const char *name = !data                                  ? nullptr
                       : data->fcvType == VN_FCV_CUSTOM_VALUE ? data->customName
                                                              : VN_fcvGetNameFromType(data->fcvType);
    return name ? name : "";
}

namespace
{
// One expression together with the place where it is attached. The pointers are borrowed from the
// current scene, so an instance is only good inside the callback that receives it and until the
// formula is replaced or uninstalled.
struct InstalledExpression {
    __VN_Elem *elem;
    VN_Expression *expression;
    __VN_Elem *target;
    int targetChapter;
    VN_ARelation *link; // from the target

    // A formula that reads no element still has a link to its own target.
    std::vector<VN_ARelation *> readings() const
    {
        std::vector<VN_ARelation *> result;
        for (VN_ARelation *each : links(target->forward)) {
            // The comparison includes the track, not just the element: a formula on wheel.rotz
            // that reads wheel.tx keeps that reading, while the link to wheel.rotz itself is left
            // out.
            const bool isOwnTrack = each->chapter == targetChapter && each->elem == target->index &&
                                    trackOf(each) == trackOf(link);
            if (each->serial == link->serial && !leadsToExpression(each) && !isOwnTrack)
                result.push_back(each);
        }
        return result;
    }
};
} // namespace

// Fills in `installed` for a handle, or returns an error status. The expression's backward
// relations name the elements that have a link to it; the target is the one whose forward links
// contain a link to this very expression. If none does, the relations are inconsistent and the
// result is an internal error.
static int findInstalled(const QLN_Scene *scene, const QLN_Elem *expr, InstalledExpression *installed)
{
    if (const int status = qln_elementCheck(scene, expr))
        return status;
    // The element number is looked up within a chapter, and the data is then taken as an
    // expression, so a handle of another kind has to be stopped before that.
    if (expr->chapid != scene->chapIds.id[VN_CHAP_EXPRESSIONS])
        return VN_error(QLN_ERR_ELEMENT_KIND, "expressionVerify(): Element is not an Expression");
    installed->elem = vn_elemdictLiveElem(vn_currentDict(), expr->chapid, expr->elemid);
    if (!installed->elem || !installed->elem->data)
        return VN_error(VN_ERR_ELEMENT, "expressionGetData():");
    installed->expression = vn_expressionOf(installed->elem);

    // A backward relation gives the chapter and index of the element at its other end, which is
    // why the target's chapter comes from `back` and the link itself from the target's forward
    // side.
    for (const VN_ARelation *back : links(installed->elem->backward)) {
        __VN_Elem *target = vn_elementAt(vn_currentDict(), *back);
        for (VN_ARelation *link : target ? links(target->forward) : std::vector<VN_ARelation *>())
            if (leadsToExpression(link) && link->elem == expr->elemid) {
                installed->target = target;
                installed->targetChapter = back->chapter;
                installed->link = link;
                return 0;
            }
    }
    return internalError(__LINE__);
}

// Calls work(expression as it is installed) for a handle, with the scene made current.
template <class Work>
static int withExpression(const char *function, const QLN_Scene *scene, const QLN_Elem *expr,
                          std::initializer_list<qln_Argument> others, Work work)
{
    if (const int status = qln_refuseNull(function, {{scene, "scn:"}, {expr, "expr:"}}))
        return status;
    if (const int status = qln_refuseNull(function, others))
        return status;

    // The lookup happens inside the callback because findInstalled uses the current dictionary,
    // which is the right one only while this scene is current.
    return qln_inScene(scene, [&] {
        InstalledExpression installed;
        const int status = findInstalled(scene, expr, &installed);
        return status ? status : work(installed);
    });
}

// --- creating and changing formulas

namespace
{
// The caller's texts, borrowed and not copied. names[i] and texts[i] belong together for i from 0
// to nbVars - 1; text is the formula itself, without the target.
struct Formula {
    int nbVars;
    const char **names, **texts;
    const char *text;
};
} // namespace

static int refuseFormula(const char *function, const Formula &formula)
{
    if (formula.nbVars < 0)
        return VN_error(VN_ERR_BAD_ARGUMENT, "expressionSetStrings(): nbvars:");
    // Without variables both arrays may be null, as the loop below doesn't touch them then.
    if (formula.nbVars > 0)
        if (const int status =
                qln_refuseNull(function, {{formula.names, "varnames:"}, {formula.texts, "varstrs:"}}))
            return status;
    for (int i = 0; i < formula.nbVars; ++i)
        if (const int status =
                qln_refuseNull(function, {{formula.names[i], "varnames:"}, {formula.texts[i], "varstrs:"}}))
            return status;
    return qln_refuseNull(function, {{formula.text, "exprstr:"}});
}

static int parse(const std::string &target, const Formula &formula, VN_Expression **parsed)
{
    // The parser wants the whole assignment. With the target "MOD wheel.rotz" and the formula "2 *
    // MOD axle.rotz + A" it gets "MOD wheel.rotz = 2 * MOD axle.rotz + A".
    const std::string fullText = target + " = " + formula.text;
    std::vector<VN_ExpVarDef> vars;
    for (int i = 0; i < formula.nbVars; ++i)
        vars.push_back({const_cast<char *>(formula.names[i]), const_cast<char *>(formula.texts[i])});
    // Validating first separates a mistake in the caller's text, reported as a syntax error, from
    // a tree that can't be built for a valid text, which is an internal error.
    if (VN_validCustomExpress(fullText.c_str(), vars.data(), formula.nbVars, nullptr,
                              /*elementsMustExist=*/1))
        return VN_error(VN_ERR_ERROR, "expressionSetStrings(): Syntax error in expression");

    VN_genCusExprParsingTree(fullText.c_str(), vars.data(), formula.nbVars, parsed, /*elementsMustExist=*/1,
                             nullptr);
    return *parsed ? 0 : internalError(__LINE__);
}

// Takes the driven element and no formula: the check follows the relations in the dictionary, so
// it sees a new formula only once that is installed. Callers have to take the formula out again
// when this returns an error.
static int refuseCycle(__VN_Elem *driven)
{
    return vn_elemdictClosesCycle(&VN_RD, vn_currentDict(), driven)
               ? VN_error(VN_ERR_ERROR, "expressionSetStrings(): Cycle in expression")
               : 0;
}

// "MOD wheel.rotz"
static std::string targetText(const QLN_Elem *el, const __VN_Elem *elem, const char *track)
{
    // Room for four characters and the terminator. The concatenation below puts no separator after
    // the type, so the space in "MOD wheel.rotz" has to come from this text.
    char type[5] = "";
    VN_getObjTypeFromChapid(el->chapid, type);
    const VN_DbListNode *node = elem->listNode;
    // A prefix is joined to the name by a hyphen: the prefix "left" and the name "wheel" give
    // "left-wheel". A null or empty prefix adds nothing, not even the hyphen.
    const std::string prefix = node && node->prefix && *node->prefix ? std::string(node->prefix) + "-" : "";
    return type + prefix + (node && node->name ? node->name : "") + "." + track;
}

int QLN_expressionCreate(const QLN_Scene *scene, const QLN_Elem *el, const char *trackname, int nbvars,
                         const char **varnames, const char **varstrs, const char *exprstr, QLN_Elem *expr)
{
    const char *function = "QLN_expressionCreate(): ";
    if (const int status =
            qln_refuseNull(function, {{scene, "scn:"}, {el, "el:"}, {trackname, "trackname:"}}))
        return status;
    const Formula formula = {nbvars, varnames, varstrs, exprstr};
    if (const int status = refuseFormula(function, formula))
        return status;
    if (const int status = qln_refuseNull(function, {{expr, "expr:"}}))
        return status;

    return qln_withElement(scene, el, [&](__VN_Elem *elem) {
        // A track takes one formula at most. Passing null for the handles makes qln_expressionGet
        // just count those that drive this track.
        int nbExisting = 0;
        if (const int status =
                qln_expressionGet(scene, el, elem, trackname, QLN_EXPR_DRIVES, &nbExisting, nullptr))
            return status;
        if (nbExisting > 0)
            return VN_error(VN_ERR_ERROR, "expressionSetStrings(): Expression already exists");
        VN_Expression *parsed = nullptr;
        if (const int status = parse(targetText(el, elem, trackname), formula, &parsed))
            return status;

        char *name = nullptr;
        const VN_ARelation *link = VN_edElementSetExpression(parsed, &name, /*index=*/-1);
        free(name);
        // Without a link the parsed formula was not taken over, so it is disposed of here. After a
        // successful installation it belongs to the scene and must not be freed.
        if (!link) {
            VN_expressDataDispose(parsed);
            return internalError(__LINE__);
        }
        QLN_elemInit(expr, scene->dictIndex, link->chapter, link->elem, /*groupid=*/-1);
        // The handle is filled in before this check because qln_expressionDestroy finds the
        // expression through it. After a cycle the caller gets the error and a handle reset to -1.
        const int status = refuseCycle(elem);
        if (status)
            qln_expressionDestroy(scene, expr); // a cycle keeps the whole scene from being evaluated
        return status;
    });
}

int QLN_expressionSetStrings(const QLN_Scene *scene, const QLN_Elem *expr, int nbvars, const char **varnames,
                             const char **varstrs, const char *exprstr)
{
    const char *function = "QLN_expressionSetStrings(): ";
    const Formula formula = {nbvars, varnames, varstrs, exprstr};
    return withExpression(function, scene, expr, {}, [&](const InstalledExpression &former) {
        if (const int status = refuseFormula(function, formula))
            return status;
        // The tree's root is the assignment and its left side the target. Printing that side gives
        // the text that parse needs in front of the new formula, so a change of formula can't move
        // the expression to another track.
        const Text target(former.expression->root
                              ? VN_getExprNodeFormat(former.expression, former.expression->root->left,
                                                     VN_ARGTYPE_ELEMENT, VN_EXPRVAR_NAME)
                              : nullptr,
                          free);
        if (!target)
            return internalError(__LINE__);
        VN_Expression *parsed = nullptr;
        if (const int status = parse(target.get(), formula, &parsed))
            return status;

        // The element keeps its name, and the curve that switches the expression.
        const int active = former.link->active, curve = former.link->fcvElem;
        // These values are copied before install removes the relations that former.link belongs
        // to. The serial isn't constant: it follows whichever set of relations is installed at the
        // moment.
        int serial = former.link->serial;
        Text name(strdup(former.elem->listNode->name), free);
        // Replaces the installed relations by those of `expression` and takes ownership of it: on
        // failure it is disposed of here. Reusing expr->elemid keeps the caller's handle valid,
        // where QLN_expressionCreate passes -1 for a new element.
        const auto install = [&](VN_Expression *expression, bool isRestored) {
            VN_elemdictRemoveSerialRelId(vn_currentDict(), &VN_RD, former.targetChapter, former.target->index,
                                         VN_REL_EXPRESSION_LINK, serial);
            char *wanted = name.get();
            VN_ARelation *link = VN_edElementSetExpression(expression, &wanted, expr->elemid, isRestored);
            if (!link) {
                vn_expDispose(expression);
                return internalError(__LINE__);
            }
            link->active = int16_t(active);
            link->fcvElem = curve;
            // A second call has to remove what the first one installed. If the former formula had
            // serial 7 and the new one got 8, putting back the backup must remove 8, not 7.
            serial = link->serial;
            return 0;
        };
        // Copied before the first install, as former.expression can't be relied on once its
        // relations are replaced. If no cycle turns up, the copy is disposed of at the end of the
        // scope.
        std::unique_ptr<VN_Expression, decltype(&vn_expDispose)> backup(VN_expDataCopy(former.expression),
                                                                        vn_expDispose);
        if (const int status = install(parsed, /*isRestored=*/false))
            return status;
        const int status = refuseCycle(former.target);
        // release() hands the copy over to install, so that it isn't disposed of a second time
        // here. The caller still gets the cycle error, not the status of the restoration.
        if (status)
            install(backup.release(), /*isRestored=*/true);
        return status;
    });
}

int qln_expressionDestroy(const QLN_Scene *scene, QLN_Elem *expression)
{
    return withExpression(
        "qln_expressionDestroy(): ", scene, expression, {}, [&](const InstalledExpression &installed) {
            // The serial number picks out the relations of this one formula; other formulas on the
            // same target have their own. The handle is reset only after this has succeeded, so a
            // failure leaves it as it was.
            if (!vn_expUninstall(vn_currentDict(), installed.target, installed.targetChapter,
                                 installed.target->index, installed.link->serial))
                return internalError(__LINE__);
            QLN_elemInit(expression, /*ed=*/-1, /*wantedChapter=*/-1, /*elemid=*/-1, /*groupid=*/-1);
            return 0;
        });
}

// --- the texts of an expression

namespace
{
// Owns an expression printed as text: the formula and an array of variables, each with a name and
// a text. The library allocates them with malloc, hence free instead of delete.
class Printed
{
  public:
    explicit Printed(VN_Expression *expression)
        : formula(VN_getCompleteExprFormat(expression, nullptr, &nbVars, &vars, VN_ARGTYPE_ELEMENT,
                                           VN_EXPRVAR_NAME),
                  free)
    {
    }
    ~Printed()
    {
        for (int i = 0; i < nbVars; ++i) {
            free(vars[i].name);
            free(vars[i].text);
        }
        free(vars);
    }
    // A copy would hold the same `vars` array, and both destructors would free it.
    Printed(const Printed &) = delete;
    Printed &operator=(const Printed &) = delete;

    // nbVars and vars must stay declared before formula. Members are initialized in the order of
    // declaration, and the call that initializes formula also fills these two; declared after it,
    // they would be set back to 0 and null, losing the variables.
    int nbVars = 0;
    VN_ExpVarDef *vars = nullptr;
    Text formula;
};
} // namespace

int QLN_expressionGetNbVars(const QLN_Scene *scene, const QLN_Elem *expr, int *nbvars)
{
    return withExpression("QLN_expressionGetNbVars(): ", scene, expr, {{nbvars, "nbvars:"}},
                          [=](const InstalledExpression &installed) {
                              *nbvars = installed.expression->nbVars;
                              return 0;
                          });
}

static int textLength(const char *text)
{
    return text ? int(strlen(text)) : 0;
}

// Calls work(printed expression, number of variables to give). Returns its status, or QLN_ERR_COUNT if that is 0 and
// the caller's number of variables isn't that of the expression.
template <class Work>
static int withTexts(const InstalledExpression &installed, int nbvars, Work work)
{
    if (nbvars < 0)
        return VN_error(VN_ERR_BAD_ARGUMENT, "expressionGetStrings(): nbvars:");
    const Printed printed(installed.expression);
    if (!printed.formula)
        return internalError(__LINE__);

    // A wrong count doesn't stop the work. With room for 2 variables and 3 in the expression, work
    // fills in 2 and the call then returns QLN_ERR_COUNT; with room for 5 it fills in 3. An error
    // from work itself takes precedence.
    const int mismatch = nbvars == printed.nbVars
                             ? 0
                             : VN_error(QLN_ERR_COUNT, "expressionGetStrings(): Incorrect variable count");
    const int status = work(printed, std::min(nbvars, printed.nbVars));
    return status ? status : mismatch;
}

int QLN_expressionGetStringLengths(const QLN_Scene *scene, const QLN_Elem *expr, int nbvars, int *varnamelens,
                                   int *varstrlens, int *exprstrlen)
{
    // The two arrays are required only if there are variables to give. Otherwise exprstrlen, which
    // is required anyway, takes their place in the null check, so null arrays pass.
    const void *const names = nbvars > 0 ? varnamelens : exprstrlen,
                      *texts = nbvars > 0 ? varstrlens : exprstrlen;
    return withExpression("QLN_expressionGetStringLengths(): ", scene, expr,
                          {{names, "varnamelens:"}, {texts, "varstrlens:"}, {exprstrlen, "exprstrlen:"}},
                          [=](const InstalledExpression &installed) {
                              return withTexts(installed, nbvars, [=](const Printed &printed, int count) {
                                  for (int i = 0; i < count; ++i) {
                                      varnamelens[i] = textLength(printed.vars[i].name);
                                      varstrlens[i] = textLength(printed.vars[i].text);
                                  }
                                  *exprstrlen = textLength(printed.formula.get());
                                  return 0;
                              });
                          });
}

int QLN_expressionGetStrings(const QLN_Scene *scene, const QLN_Elem *expr, int nbvars,
                             const int *varnamesizes, const int *varstrsizes, int exprstrsize,
                             char **varnames, char **varstrs, char *exprstr)
{
    const char *function = "QLN_expressionGetStrings(): ";
    if (nbvars > 0)
        if (const int status = qln_refuseNull(function, {{varnamesizes, "varnamesizes:"},
                                                         {varstrsizes, "varstrsizes:"},
                                                         {varnames, "varnames:"},
                                                         {varstrs, "varstrs:"}}))
            return status;

    return withExpression(
        function, scene, expr, {{exprstr, "exprstr:"}}, [=](const InstalledExpression &installed) {
            return withTexts(installed, nbvars, [=](const Printed &printed, int count) {
                const char *tooSmall = "expressionGetStrings(): Output buffer size is too small";
                // Everything is checked before anything is copied, so an error for one variable
                // leaves the buffers of the others untouched. A size has to include the
                // terminator: a name of 5 characters is refused at size 5 and fits at size 6.
                for (int i = 0; i < count; ++i) {
                    if (!varnames[i] || !varstrs[i])
                        return VN_error(VN_ERR_BAD_ARGUMENT, "expressionGetStrings(): varnames:");
                    if (textLength(printed.vars[i].name) >= varnamesizes[i] ||
                        textLength(printed.vars[i].text) >= varstrsizes[i])
                        return VN_error(VN_ERR_ERROR, tooSmall);
                }
                // The formula goes first because this copy can still fail; the variables after it
                // have had their sizes checked.
                if (const int status = qln_copyText(printed.formula.get(), exprstrsize, exprstr, tooSmall))
                    return status;
                for (int i = 0; i < count; ++i) {
                    qln_copyIfItFits(printed.vars[i].name, varnamesizes[i], varnames[i]);
                    qln_copyIfItFits(printed.vars[i].text, varstrsizes[i], varstrs[i]);
                }
                return 0;
            });
        });
}

// --- what expressions drive and read

namespace
{
struct Track {
    int chapter, elem;
    std::string name;
};
} // namespace

// With `target` the list has exactly one entry, the driven track. Without it there is one entry
// per link that the formula reads, so an element read through two tracks appears twice, and a
// formula of constants gives an empty list.
static std::vector<Track> tracks(const InstalledExpression &installed, bool target)
{
    if (target)
        return {{installed.targetChapter, installed.target->index, trackOf(installed.link)}};
    std::vector<Track> result;
    for (const VN_ARelation *link : installed.readings())
        result.push_back({link->chapter, link->elem, trackOf(link)});
    return result;
}

int QLN_expressionGetNbElements(const QLN_Scene *scene, const QLN_Elem *expr, short target, int *nb)
{
    return withExpression("QLN_expressionGetNbElements(): ", scene, expr, {{nb, "nb:"}},
                          [=](const InstalledExpression &installed) {
                              *nb = int(tracks(installed, target != 0).size());
                              return 0;
                          });
}

static int miscounted()
{
    return VN_error(QLN_ERR_COUNT, "expressionGetElements(): Incorrect element count");
}

int QLN_expressionGetTracknameLengths(const QLN_Scene *scene, const QLN_Elem *expr, short target, int nb,
                                      int *tracknamelens)
{
    // A count below 1 is turned into a null pointer, so the null check reports it under "nb:" and
    // the loop below can rely on the array.
    return withExpression(
        "QLN_expressionGetTracknameLengths(): ", scene, expr, {{nb > 0 ? tracknamelens : nullptr, "nb:"}},
        [=](const InstalledExpression &installed) {
            const std::vector<Track> allTracks = tracks(installed, target != 0);
            // Surplus places get -1, which no real length can be. With nb 3 and two tracks named
            // "rotz" and "tx" the caller gets 4, 2, -1 and the status QLN_ERR_COUNT.
            for (int i = 0; i < nb; ++i)
                tracknamelens[i] = i < int(allTracks.size()) ? int(allTracks[size_t(i)].name.size()) : -1;
            return nb == int(allTracks.size()) ? 0 : miscounted();
        });
}

int QLN_expressionGetElements(const QLN_Scene *scene, const QLN_Elem *expr, short target, int nb,
                              int *tracknamelens, QLN_Elem *elems, char **tracknames)
{
    return withExpression(
        "QLN_expressionGetElements(): ", scene, expr, {{elems, "elems:"}},
        [=](const InstalledExpression &installed) {
            if (!tracknamelens)
                return 0;
            if (nb < 1)
                return VN_error(VN_ERR_BAD_ARGUMENT, "expressionGetElements(): nb:");

            const std::vector<Track> allTracks = tracks(installed, target != 0);
            for (int i = 0; i < nb; ++i) {
                const bool exists = i < int(allTracks.size());
                // Places beyond the last track get an empty name and a handle of -1, so the caller
                // doesn't read leftovers.
                const Track track = exists ? allTracks[size_t(i)] : Track{-1, -1, ""};
                if (!tracknames)
                    tracknamelens[i] = exists ? int(track.name.size()) : -1;
                else if (!tracknames[i])
                    return VN_error(VN_ERR_BAD_ARGUMENT, "expressionGetElements(): tracknames:");
                else if (const int status = qln_copyText(
                             track.name.c_str(), tracknamelens[i], tracknames[i],
                             "expressionGetElements(): tracknamelens: Output buffer size is too small"))
                    return status;
                QLN_elemInit(&elems[i], exists ? scene->dictIndex : -1, track.chapter, track.elem,
                             /*groupid=*/-1);
            }
            return nb == int(allTracks.size()) ? 0 : miscounted();
        });
}

// --- evaluation

int QLN_expressionEval(const QLN_Scene *scene, const QLN_Elem *expr, float time, float *value)
{
    return withExpression(
        "QLN_expressionEval(): ", scene, expr, {{value, "value:"}},
        [=](const InstalledExpression &installed) {
            // The limit of 1e9 frames keeps the conversion to int below within 32 bits, whose
            // largest value is 2147483647. NaN and infinity are refused first, since converting
            // them is undefined.
            if (!std::isfinite(time) || std::abs(time * VN_frameRate) > 1e9f)
                return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_expressionEval(): time:");
            const float now = vn_evaluatedTime();
            // Converting to int cuts towards zero, so half a frame is added away from zero to
            // round to the nearest. At 25 frames per second, 0.5 s is 12.5 and becomes 13, -0.5 s
            // becomes -13, and 0 stays 0.
            const int frame = int(time * VN_frameRate + (time > 0 ? 0.5f : -0.5f));
            // The range is widened to hold the frame, so the offset from VN_frameStart passed to
            // the evaluation is never negative. For a scene from 1 to 100, frame -10 moves the
            // start to -10 and gives offset 0; frame 120 moves the end to 120 and gives offset
            // 119.
            const TemporaryValue<int32_t> start(VN_frameStart, std::min(VN_frameStart, frame)),
                end(VN_frameEnd, std::max(VN_frameEnd, frame)), current(VN_frameCurrent, frame);

            // The elements that the expression reads are brought to the time of the call, and back afterwards.
            const std::vector<Track> read = tracks(installed, /*target=*/false);
            for (const Track &track : read)
                VN_itemUpdate(track.chapter, track.elem, time);
            VN_ExprRelData *data = vn_exprInitRelData(installed.expression, /*noTarget=*/1);
            VN_exprErrors error = VN_EXPRERR_NONE;
            float result = 0;
            VN_expressionEvaluate(installed.expression, data, frame - VN_frameStart, frame, time, &result,
                                  &error);
            VN_exprRelDataDispose(data);
            // This comes before the error check so that a failed evaluation also brings the
            // elements back to their former time. `*value` is written only on success.
            for (const Track &track : read)
                VN_itemUpdate(track.chapter, track.elem, now);

            if (error != VN_EXPRERR_NONE)
                return VN_error(VN_ERR_ERROR, VN_exprGetErrorMsg(error));
            *value = result;
            return 0;
        });
}

// --- the expressions of an element

// The indexes of the expressions that drive an element
static std::vector<int> expressionsThatDrive(const __VN_Elem *elem, const char *track)
{
    std::vector<int> result;
    for (const VN_ARelation *link : links(elem->forward))
        if (leadsToExpression(link) && (!track || trackOf(link) == track))
            result.push_back(link->elem);
    return result;
}

static std::vector<int> expressionsThatRead(const QLN_Elem *element, const __VN_Elem *elem, const char *track)
{
    std::vector<int> result;
    // An element that is read doesn't link to the expression, only the target does. So the way
    // leads from the reading back to the target, and from there to the expression link with the
    // same serial number.
    for (const VN_ARelation *back : links(elem->backward)) {
        const __VN_Elem *target = vn_elementAt(vn_currentDict(), *back);
        const std::vector<VN_ARelation *> targetLinks =
            target ? links(target->forward) : std::vector<VN_ARelation *>();
        const auto expressionLink =
            std::find_if(targetLinks.begin(), targetLinks.end(), [=](const VN_ARelation *link) {
                return link->serial == back->serial && leadsToExpression(link);
            });
        // A formula that reads two tracks of this element has two backward relations here, but is
        // listed once.
        if (expressionLink == targetLinks.end() ||
            std::find(result.begin(), result.end(), (*expressionLink)->elem) != result.end())
            continue;

        // The links of the target are searched again because `back` may be the formula's link to
        // its own driven track, which doesn't count as reading. A formula on wheel.rotz that reads
        // just axle.rotz is thus not listed among the readers of the wheel.
        const bool reads = std::any_of(targetLinks.begin(), targetLinks.end(), [&](const VN_ARelation *link) {
            const bool isOwnTrack = target == elem && trackOf(link) == trackOf(*expressionLink);
            return link->serial == back->serial && link->chapter == element->chapid &&
                   link->elem == element->elemid && !isOwnTrack && (!track || trackOf(link) == track);
        });
        if (reads)
            result.push_back((*expressionLink)->elem);
    }
    return result;
}

// `*count` is an output when `expressions` is null, and otherwise the number of handles the caller
// has room for, which stays unchanged.
int qln_expressionGet(const QLN_Scene *scene, const QLN_Elem *element, __VN_Elem *coreElem,
                      const char *trackName, int mode, int *count, QLN_Elem *expressions)
{
    const std::vector<int> indexes = mode == QLN_EXPR_DRIVES
                                         ? expressionsThatDrive(coreElem, trackName)
                                         : expressionsThatRead(element, coreElem, trackName);
    if (!expressions) {
        *count = int(indexes.size());
        return 0;
    }

    // With room for 3 and two expressions, the third handle becomes -1; with room for 1, only the
    // first is given. Both return QLN_ERR_COUNT after filling in the handles.
    for (int i = 0; i < *count; ++i) {
        const bool exists = i < int(indexes.size());
        QLN_elemInit(&expressions[i], exists ? scene->dictIndex : -1,
                     exists ? scene->chapIds.id[VN_CHAP_EXPRESSIONS] : -1, exists ? indexes[size_t(i)] : -1,
                     /*groupid=*/-1);
    }
    return *count == int(indexes.size())
               ? 0
               : VN_error(QLN_ERR_COUNT, "expressionGet(): Incorrect expression count");
}
