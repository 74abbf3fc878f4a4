#pragma once

#include <stdint.h>
#include <stdio.h>

// Shared by the readers of screen layouts, menus and colours. At the end of a damaged file, numbers are 0.

inline int32_t nextNumber(FILE *file)
{
    int32_t value = 0;
    return fscanf(file, "%d", &value) == 1 ? value : 0;
}

inline void skipLine(FILE *file)
{
    int c;
    while ((c = getc(file)) != '\n' && c != EOF)
        ;
}

// Skips the lines at the top of a file that begin with #
inline void skipRemarks(FILE *file)
{
    int c;
    while ((c = getc(file)) == '#')
        skipLine(file);
    ungetc(c, file);
}
