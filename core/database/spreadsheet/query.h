#pragma once

#include <string>
#include <vector>

#include "core/database/spreadsheet.h"

struct VN_ElemIdentity;

// Conditions about elements: as text, as clauses, and parsed for evaluation

extern const char *const vn_sprdAllElements; // "this.chptyp == ALL"

void vn_sprdSetQuery(VN_SprdQuery *query, const std::string &text);
void vn_sprdSetClauses(VN_SprdQuery *query, std::vector<VN_SprdClause> clauses); // no clauses: all elements
std::string vn_sprdClauseText(const std::vector<VN_SprdClause> &clauses, size_t index);
const char *vn_sprdOperator(int oper); // the operator's text, such as "=="

// The first query of the setup that can't be parsed, or null. *where gets its text from the mistake on
__VN_SprdSetupGroup *vn_sprdInvalidQuery(__VN_SprdSetupGroup *root, std::string *where = nullptr);

bool vn_sprdFits(const VN_SprdQuery &query, const VN_ElemIdentity &id); // for an element of the current scene
