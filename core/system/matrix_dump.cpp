// For custom effects and for debugging; the system itself doesn't call this.

#include <stdio.h>

#include "core/system/matrix.h"
#include "core/system/matrix3.h"

// Takes the address of the first element and walks through size x size floats, row after row, so
// the rows must follow each other without gaps.
static void dump(FILE *file, const float *elements, int size, const char *title)
{
    static const char line[] = "--------------------------------\n";

    fprintf(file, "%sDUMP matrix: %s\n", line, title);
    for (int i = 0; i < size; ++i) {
        fputs("| ", file);
        for (int j = 0; j < size; ++j)
            fprintf(file, "%f ", *elements++);
        fputs("|\n", file);
    }
    fputs(line, file);
}

void VN_matrixDump(FILE *file, const float m[4][4], const char *title)
{
    dump(file, m[0], 4, title);
    // Brings the text out at once, so that it isn't lost in the buffer if the program crashes
    // afterwards.
    fflush(file);
}

void VN_matrix3Dump(const float m[3][3], const char *title)
{
    dump(stdout, m[0], 3, title);
}
void VN_matrix4Dump(const float m[4][4], const char *title)
{
    dump(stdout, m[0], 4, title);
}
