/*
 * Makes input for shader tests: the text of a whole description file from the names of its
 * numbers, or a single dialog value.
 */
#pragma once

#include <string>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/opensyst/custom_dialog.h"

// The text of a shader's description file. Its dialog has a field for each of these numbers
inline std::string sampleDescription(const std::vector<std::string> &numbers)
{
    std::string items, symbols, declarations;
    // The number i + 1 ties a dialog item to its symbol: "size" as the first name gives item 1,
    // the symbol line "size 1" and "scalar size".
    for (size_t i = 0; i < numbers.size(); ++i) {
        const std::string number = std::to_string(i + 1);
        items += number + ", 5, \"0\", 0, 0, 80, 20, 1, MIN, MAX, 0\n";
        symbols += numbers[i] + " " + number + "\n";
        declarations += "scalar " + numbers[i] + "\n";
    }
    return "_DIALOG_TEMPLATE\n1, \"Sample\", " + std::to_string(numbers.size()) +
           ", 0, 0, 0, 0, 300, 200\n" + items + "_SYMBOLS\n" + symbols +
           "_END\n_SHADER_DECLARE\ndeclare sample\n" + declarations +
           "_END\n_SHADER_LINKS\nCODE sample.c\n_END\n";
}

// The name is borrowed, so it must outlive the item, and vn_customValueListDispose must not get
// the item.
inline custom_value_struct sampleItem(const char *name, int type)
{
    custom_value_struct item{};
    item.name = const_cast<char *>(name);
    item.type = type;
    return item;
}
