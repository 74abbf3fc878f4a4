#include "core/system/text.h"

#include <stdlib.h>
#include <string.h>

void VN_strSet(char **text, const char *value)
{
    char *copy = value ? strdup(value) : nullptr; // first: value may be the old text or a piece of it
    free(*text);
    *text = copy;
}
