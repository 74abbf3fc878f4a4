#pragma once

#include <stddef.h>
#include <vector>

#include "core/database/spreadsheet.h"

// Clauses come and go, and their parentheses stay in pairs, each around two clauses or more.

void vn_sprdInsertClause(std::vector<VN_SprdClause> *clauses, size_t place, VN_SprdClause clause);
void vn_sprdRemoveClause(std::vector<VN_SprdClause> *clauses, size_t place);

// A pair around these, or without the one that is there. False: it would cross another pair, or there is none
bool vn_sprdSetParentheses(std::vector<VN_SprdClause> *clauses, size_t first, size_t last, bool on);
