#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct __VN_Elem;

// Formulas that drive a property of an element, the track: "2 * MOD axle.rotz + A" for the track "rotz" of a wheel,
// where A is a variable, a formula with a name. core/anim/expression.h tells what formulas can say.
//
// Texts take two steps: callers first ask for the lengths, then for the texts, in buffers one byte longer.
// QLN_ERR_COUNT: there are more or fewer texts than the caller has room for, and as many as fit are filled in;
// VN_ERR_ERROR: a buffer is too small.

// VN_ERR_ERROR: the track has a formula already, the text can't be read, or the formula depends on itself. If
// SetStrings refuses a text, the former formula stays
int QLN_expressionCreate(const QLN_Scene *scene, const QLN_Elem *el, const char *trackname, int nbvars,
                         const char **varnames, const char **varstrs, const char *exprstr, QLN_Elem *expr);
int QLN_expressionSetStrings(const QLN_Scene *scene, const QLN_Elem *expr, int nbvars, const char **varnames,
                             const char **varstrs, const char *exprstr);

int QLN_expressionGetNbVars(const QLN_Scene *scene, const QLN_Elem *expr, int *nbvars);
int QLN_expressionGetStringLengths(const QLN_Scene *scene, const QLN_Elem *expr, int nbvars, int *varnamelens,
                                   int *varstrlens, int *exprstrlen);
int QLN_expressionGetStrings(const QLN_Scene *scene, const QLN_Elem *expr, int nbvars,
                             const int *varnamesizes, const int *varstrsizes, int exprstrsize,
                             char **varnames, char **varstrs, char *exprstr);

// The elements that the formula reads, or with `target` 1 the one that it drives, each with its track. tracknames null:
// tracknamelens gets the lengths; else it holds the sizes of the buffers
int QLN_expressionGetNbElements(const QLN_Scene *scene, const QLN_Elem *expr, short target, int *nb);
int QLN_expressionGetTracknameLengths(const QLN_Scene *scene, const QLN_Elem *expr, short target, int nb,
                                      int *tracknamelens);
int QLN_expressionGetElements(const QLN_Scene *scene, const QLN_Elem *expr, short target, int nb,
                              int *tracknamelens, QLN_Elem *elems, char **tracknames);

int QLN_expressionEval(const QLN_Scene *scene, const QLN_Elem *expr, float time, float *value); // seconds

// --- Inside the scene API

enum qln_ExpressionMode : int { QLN_EXPR_DRIVES, QLN_EXPR_READS };

// The expressions that drive or read an element, as `mode` says; trackName null: of any track. `expressions` null: only
// counts them. QLN_ERR_COUNT: there are fewer than handles, and those left over are -1
int qln_expressionGet(const QLN_Scene *scene, const QLN_Elem *element, __VN_Elem *coreElem,
                      const char *trackName, int mode, int *count, QLN_Elem *expressions);
int qln_expressionDestroy(const QLN_Scene *scene, QLN_Elem *expression); // resets the handle to -1
