#pragma once

struct VN_ExpVarDef;
struct VN_Expression;

// Parses formulas: "MOD ball.etrnx = 2 * A + sin( T )". They begin with the target and "=", "+=", "-=", "*=" or "/=",
// or with "=" if there is no target. A single name is a variable.

// Returns null if the text is valid, else the place of the fault. The place is in `text` if *failed is -1, otherwise
// in the text of variable *failed; `failed` may be null. elementsMustExist 0: elements and their parameters needn't
// exist
const char *VN_validCustomExpress(const char *text, VN_ExpVarDef *vars, int nbVars, int *failed,
                                  int elementsMustExist);
const char *VN_expGetParsingErrorMsg(); // for the last text that was parsed, or ""

// Always makes a new expression; its root is null if the text couldn't be parsed. argNames: the elements of a formula
// from a file, for VN_expressionsRegenerate; ends with null
void VN_genCusExprParsingTree(const char *text, VN_ExpVarDef *vars, int nbVars, VN_Expression **expression,
                              int elementsMustExist, const char **argNames);

int VN_expValidString(const char *text); // 1: the text can stand in quotes
void VN_expCheckNewObjOnly(int on);      // 1: names only mean elements of this load; set it to 0 afterwards

// Size of the word before an element, like "CAM " or "SCENE "
constexpr int vn_expKindSize = 7;
void VN_getObjTypeFromChapid(int chapter, char *text);
