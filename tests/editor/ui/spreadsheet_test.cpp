/*
 * Parses text typed into a cell once, against the number shown there, and applies the resulting
 * sum to each selected cell's own value.
 */
#include "editor/ui/spreadsheet.h"

#include <gtest/gtest.h>

// A sum behind the number that is already in the cell is computed for each selected cell.
TEST(SpreadsheetCells, ASumActsOnEachCellOnlyBehindItsOwnNumber)
{
    // With 2 shown, 2*3 multiplies each cell, so 5 becomes 15, but 3*3 is simply 9. Division by 0
    // leaves the cell as it was.
    const struct {
        const char *typed, *shown;
        double from, to;
    } cases[] = {{"7", "2", 5, 7},       {"2*3", "2", 5, 15},   {"3*3", "2", 5, 9},
                 {"2 - -1", "2", 5, 6},  {"-2+1", "-2", 5, 6},  {"2/0", "2", 5, 5},
                 {"1.5*2", "1.5", 4, 8}, {"+1.5", "2", 5, 6.5}, {"+=1.5", "2", 5, 6.5},
                 {"-1.5", "2", 5, -1.5}, {"-=1.5", "2", 5, 3.5},
                 {"0,5*2,5", "2", 5, 1.25}};
    for (const auto &each : cases) {
        const vn_TypedSum sum = vn_typedSum(each.typed, each.shown);
        EXPECT_TRUE(sum.valid) << each.typed;
        EXPECT_EQ(vn_applySum(sum, each.from), each.to) << each.typed;
    }
    for (const char *typed : {"", "two", "2*", "2 3", "2*3*4", "nan", "2*inf", "1e99", "=2", "+=", "+=two"})
        EXPECT_FALSE(vn_typedSum(typed, "2").valid) << typed;
}
