/*
 * Stores enumerated types and their values, each value with a number, a code and a name, and
 * translates between these. A type is added first, then its values through the returned pointer.
 * Lookups take the index of the type, which VN_enmdictEnumTypeGetName finds, and search its values
 * in order, so the first of several equal ones wins. The dictionary owns its texts until
 * VN_enmdictDispose.
 */
#include "core/database/attdict.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "core/database/elemdict/growing_array.h"

VN_EnumValDict VN_EVD;

void VN_enmdictInit(VN_EnumValDict *evd)
{
    *evd = {};
}

// Frees every name and code, so the texts handed to the add functions must come from malloc or
// strdup and belong to the dictionary alone.
void VN_enmdictDispose(VN_EnumValDict *evd)
{
    for (int t = 0; t < evd->nbTypes; ++t) {
        VN_EnumValType &type = evd->types[t];
        for (int i = 0; i < type.nbValues; ++i) {
            free(type.values[i].code);
            free(type.values[i].name);
        }
        free(type.values);
        free(type.name);
    }
    free(evd->types);

    VN_enmdictInit(evd);
}

// The result points into the array of types, so add the values of a type before adding another
// one, which may move the array.
VN_EnumValType *vn_enmdictAddEnumType(VN_EnumValDict *evd, char *name)
{
    if (!growArray(evd->types, evd->nbTypes))
        return nullptr;

    VN_EnumValType *type = &evd->types[evd->nbTypes++];
    *type = {};
    type->name = name;
    return type;
}

void vn_enmdictAddValue(VN_EnumValType *type, int id, char *code, char *name)
{
    if (growArray(type->values, type->nbValues))
        type->values[type->nbValues++] = {id, code, name};
}

int VN_enmdictEnumTypeGetName(VN_EnumValDict *evd, const char *name)
{
    for (int type = 0; type < evd->nbTypes; ++type)
        if (strcmp(evd->types[type].name, name) == 0)
            return type;

    return -1;
}

// The first value of the type that matches, or null.
template <class Match>
static VN_EnumVal *findValue(const VN_EnumValDict *evd, int enumType, Match match)
{
    // This also covers the -1 that VN_enmdictEnumTypeGetName returns for an unknown name.
    if (!evd || enumType < 0 || enumType >= evd->nbTypes)
        return nullptr;

    const VN_EnumValType &type = evd->types[enumType];
    for (int i = 0; i < type.nbValues; ++i)
        if (match(type.values[i]))
            return &type.values[i];

    return nullptr;
}

VN_EnumVal *VN_enmdictEnumValGetByCode(VN_EnumValDict *evd, int enumType, const char *code)
{
    return findValue(evd, enumType, [=](const VN_EnumVal &value) { return strcmp(value.code, code) == 0; });
}

const char *VN_enmdictEnumCodeGetByValue(VN_EnumValDict *evd, int enumType, int id)
{
    const VN_EnumVal *entry =
        findValue(evd, enumType, [=](const VN_EnumVal &value) { return value.id == id; });
    return entry ? entry->code : nullptr;
}

const char *VN_enmdictEnumValGetNameById(VN_EnumValDict *evd, int enumType, int id)
{
    const VN_EnumVal *entry =
        findValue(evd, enumType, [=](const VN_EnumVal &value) { return value.id == id; });
    return entry ? entry->name : nullptr;
}

// Searches the types after *enumType, so start with -1 and call again to continue. With 3 types
// and a match in type 1, *enumType becomes 1, and the next call looks only at type 2. A miss also
// advances *enumType by one, so only the returned pointer tells whether something was found.
VN_EnumVal *VN_enmdictEnumValGetByAnyCode(VN_EnumValDict *evd, int *enumType, const char *code)
{
    if (!code || *enumType >= evd->nbTypes)
        return nullptr;

    const int first = *enumType + 1;
    for (int type = first; type < evd->nbTypes; ++type)
        if (VN_EnumVal *result = VN_enmdictEnumValGetByCode(evd, type, code)) {
            *enumType = type;
            return result;
        }

    *enumType = first;
    return nullptr;
}

void VN_enmdictDump(VN_EnumValDict *evd)
{
    fprintf(stderr, " Dictionary of Enumerated Values:\n---------------------------------\n");
    for (int t = 0; t < evd->nbTypes; ++t) {
        const VN_EnumValType &type = evd->types[t];
        fprintf(stderr, "%d) ENUM Type [%s]\n", t, type.name);
        for (int i = 0; i < type.nbValues; ++i)
            fprintf(stderr, "   %d) %d %s (%s) \n", i, type.values[i].id, type.values[i].code,
                    type.values[i].name);
    }
    fprintf(stderr, "--------------------------------------\n");
}
