#pragma once

#include <stdint.h>
#include <stdio.h>

// What the readers of screen pages, menus and colours share. Past the end of a damaged file all of them find nothing.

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

// Lines at the top that begin with #
inline void skipRemarks(FILE *file)
{
    int c;
    while ((c = getc(file)) == '#')
        skipLine(file);
    ungetc(c, file);
}
