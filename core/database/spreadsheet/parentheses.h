#pragma once

#include <stddef.h>
#include <vector>

#include "core/database/spreadsheet.h"

// Adding and removing clauses keeps parentheses in pairs, each around at least two clauses.

void vn_sprdInsertClause(std::vector<VN_SprdClause> *clauses, size_t index, VN_SprdClause clause);
void vn_sprdRemoveClause(std::vector<VN_SprdClause> *clauses, size_t index);

// Adds a pair of parentheses around these clauses, or removes it. False: it would cross another pair, or doesn't exist
bool vn_sprdSetParentheses(std::vector<VN_SprdClause> *clauses, size_t first, size_t last, bool on);
