/*
 * Edits a row of clauses whose parentheses are stored as counts per clause. The insert, the
 * removal and the setting of a pair share one path: removePairs turns the counts into pairs of
 * clause indexes and clears them, the edit adjusts clauses or pairs, and addPairs writes the
 * counts back. Working on pairs keeps both ends matched when clauses shift.
 */
#include "core/database/spreadsheet/parentheses.h"

#include <algorithm>
#include <utility>

using Clauses = std::vector<VN_SprdClause>;
using Pairs = std::vector<std::pair<size_t, size_t>>; // first and last clause of each

// Removes all parentheses, and returns them as pairs.
static Pairs removePairs(Clauses *clauses)
{
    Pairs pairs;
    std::vector<size_t> open;
    for (size_t i = 0; i < clauses->size(); ++i) {
        VN_SprdClause &clause = (*clauses)[i];
        // Opening parentheses go on a stack of clause indexes, and a negative count adds none. A
        // closing one without a partner is dropped, and so is whatever is still open at the end.
        open.insert(open.end(), size_t(std::max(std::exchange(clause.openParens, 0), 0)), i);
        for (int remaining = std::exchange(clause.closeParens, 0); remaining > 0 && !open.empty();
             --remaining) {
            pairs.push_back({open.back(), i});
            open.pop_back();
        }
    }
    return pairs;
}

static void addPairs(Clauses *clauses, const Pairs &pairs)
{
    // Drops pairs around a single clause. The bound also catches pair (0, 0) after clause 0 was
    // removed: its last index has wrapped round to a huge number.
    for (const auto &[first, last] : pairs)
        if (first < last && last < clauses->size()) {
            ++(*clauses)[first].openParens;
            ++(*clauses)[last].closeParens;
        }
}

void vn_sprdInsertClause(Clauses *clauses, size_t index, VN_SprdClause clause)
{
    Pairs pairs = removePairs(clauses);
    for (auto &[first, last] : pairs) {
        // Inserting at 1 turns pair (0, 1) into (0, 2), with the new clause inside; inserting at 0
        // gives (1, 2), with it outside.
        first += first >= index;
        last += last >= index;
    }
    clauses->insert(clauses->begin() + std::ptrdiff_t(std::min(index, clauses->size())), std::move(clause));
    addPairs(clauses, pairs);
}

void vn_sprdRemoveClause(Clauses *clauses, size_t index)
{
    Pairs pairs = removePairs(clauses);
    for (auto &[first, last] : pairs) {
        first -= first > index;
        last -= last >= index; // a pair that ends at this clause now ends at the clause before
    }
    clauses->erase(clauses->begin() + std::ptrdiff_t(index));
    addPairs(clauses, pairs);
}

bool vn_sprdSetParentheses(Clauses *clauses, size_t first, size_t last, bool on)
{
    Pairs pairs = removePairs(clauses);
    const std::pair<size_t, size_t> wanted = {first, last};
    // Pair (0, 1) crosses a wanted (1, 2), since they overlap and neither contains the other.
    // Nested pairs pass.
    const auto crosses = [&](const auto &pair) {
        return (pair.first < first && pair.second >= first && pair.second < last) ||
               (pair.first > first && pair.first <= last && pair.second > last);
    };
    const auto present = std::find(pairs.begin(), pairs.end(), wanted);
    const bool isPossible = on ? std::none_of(pairs.begin(), pairs.end(), crosses) : present != pairs.end();
    if (isPossible && on)
        pairs.push_back(wanted);
    else if (isPossible)
        pairs.erase(present);
    // Needed after a refusal too, because removePairs has cleared the counts.
    addPairs(clauses, pairs);
    return isPossible;
}
