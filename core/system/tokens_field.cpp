#include <stdio.h>

#include "core/system/text.h"
#include "core/system/tokens.h"

int VN_agetStringc(FILE *file, char **text)
{
    *text = nullptr;
    int c;
    while ((c = getc(file)) != ',')
        if (c == EOF)
            return 0;
    while ((c = getc(file)) == ' ')
        ;

    // The first character belongs to the field even when it is a comma. What doesn't fit is read and dropped.
    char field[256];
    size_t size = 0;
    for (; c != EOF && (c != ',' || size == 0); c = getc(file))
        if (size < sizeof field - 1)
            field[size++] = static_cast<char>(c);
    if (c == ',')
        ungetc(c, file);

    field[size] = '\0';
    *text = stringCopy(field);
    return *text != nullptr;
}
