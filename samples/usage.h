#pragma once

#include <stdio.h>
#include <string.h>

#include <optional>

// What a program ends with that was asked how it is called, or was called with too few or too many arguments. Nothing:
// it may go on
inline std::optional<int> tellUsage(int count, char **arguments, int least, int most, const char *usage)
{
    const bool asked = count > 1 && (strcmp(arguments[1], "--help") == 0 || strcmp(arguments[1], "-h") == 0);
    if (!asked && count > least && count <= most + 1)
        return {};
    fprintf(asked ? stdout : stderr, "%s\n", usage);
    return asked ? 0 : 2;
}
