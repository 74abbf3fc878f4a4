#pragma once

#include <string>
#include <vector>

#include "core/database/spreadsheet.h"

struct VN_ElemIdentity;

// Conditions about elements, as text, as clauses, and as what is evaluated

extern const char *const vn_sprdAllElements; // "this.chptyp == ALL"

void vn_sprdSetQuery(VN_SprdQuery *query, const std::string &text);
void vn_sprdSetClauses(VN_SprdQuery *query, std::vector<VN_SprdClause> clauses); // none: all elements
std::string vn_sprdClauseText(const std::vector<VN_SprdClause> &clauses, size_t index);
const char *vn_sprdOperator(int oper); // "==" and so on

// The first query of the setup that doesn't parse, or null; where: the rest of its text from the mistake on
__VN_SprdSetupGroup *vn_sprdInvalidQuery(__VN_SprdSetupGroup *root, std::string *where = nullptr);

bool vn_sprdFits(const VN_SprdQuery &query, const VN_ElemIdentity &id); // in the current scene
