#pragma once

#include <stdio.h>
#include <string.h>

#include <optional>

// Prints the usage if the user asks for it or the number of arguments is wrong, and returns the exit code. Returns
// nothing if the program can continue.
inline std::optional<int> tellUsage(int count, char **arguments, int least, int most, const char *usage)
{
    const bool asked = count > 1 && (strcmp(arguments[1], "--help") == 0 || strcmp(arguments[1], "-h") == 0);
    if (!asked && count > least && count <= most + 1)
        return {};
    fprintf(asked ? stdout : stderr, "%s\n", usage);
    return asked ? 0 : 2;
}
