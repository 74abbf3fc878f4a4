/*
 * Frees a text list with its entries and their texts, and nulls the caller's pointer.
 */
#include "core/ui/textlist.h"

#include <stdlib.h>

void VN_textListDispose(VN_Textlist **list)
{
    if (!list || !*list)
        return;

    for (int i = 0; i < (*list)->count; ++i)
        free((*list)->entries[i].text);
    free((*list)->entries);
    free(*list);
    *list = nullptr;
}
