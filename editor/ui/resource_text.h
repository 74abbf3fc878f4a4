#pragma once

#include <stdio.h>

#include "core/dialog/resource_text.h"

// Lines at the top that begin with #
inline void skipRemarks(FILE *file)
{
    int c;
    while ((c = getc(file)) == '#')
        skipLine(file);
    ungetc(c, file);
}
