#pragma once

struct VN_ExpVarDef;
struct VN_Expression;

// Formulas from text: "MOD ball.etrnx = 2 * A + sin( T )". The target with "=", "+=", "-=", "*=" or "/=" comes first, or a
// formula without target begins with "=". A bare name is a variable.

// Null: valid. Else where in text it isn't, or, when *failed isn't -1, where in the text of that variable; failed may be
// null. validate 0: elements and their parameters need not exist
const char *VN_validCustomExpress(const char *text, VN_ExpVarDef *vars, int nbVars, int *failed,
                                  int validate);
const char *VN_expGetParsingErrorMsg(); // of the last parse, or ""

// Always new; root null: did not parse. argNames: the elements of a formula from a file, for VN_expressionsRegenerate; the
// last is null
void VN_genCusExprParsingTree(const char *text, VN_ExpVarDef *vars, int nbVars, VN_Expression **expression,
                              int validate, const char **argNames);

int VN_expValidString(const char *text); // 1: it may stand in quotes
void VN_expCheckNewObjOnly(int on);      // 1: names mean elements of this load only; put 0 back

// What stands before an element: "CAM ", "SCENE "
constexpr int vn_expKindSize = 7;
void VN_getObjTypeFromChapid(int chapter, char *text);
