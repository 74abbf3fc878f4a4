/*
 * Keeps shader descriptions in memory, filled from the items, field text and symbol types that
 * were put into sampleShaders. A description is counted by reference: VN_shaderAllocate starts it
 * at one, VN_shaderCopy adds one, and the last VN_shaderDispose frees it with its value list. The
 * dialog is filled by the first VN_shaderGetDialog, and the data section functions read and write
 * the numbers in that dialog's list.
 */
#include "tests/matter/sample_shader.h"

#include <stdlib.h>
#include <string.h>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/system/line_reader.h"
#include "core/system/text.h"

SampleShaders sampleShaders;

custom_value_struct sampleItem(const char *name, int type)
{
    custom_value_struct item{};
    item.name = const_cast<char *>(name);
    item.type = type;
    return item;
}

// Lists of values

custom_value_struct *vn_customValueListCopy(custom_value_struct *first)
{
    custom_value_struct *copies = nullptr, **end = &copies;
    // Here end points to the link that takes the next copy. A new copy still holds the source's
    // next pointer until the following round or the final nullptr replaces it.
    for (; first; first = first->next, end = &(*end)->next) {
        *end = new custom_value_struct(*first);
        (*end)->name = stringCopy(first->name);
        (*end)->text = stringCopy(first->text);
    }
    *end = nullptr;
    return copies;
}

void vn_customValueListDispose(custom_value_struct *first)
{
    while (first) {
        custom_value_struct *next = first->next;
        free(first->name);
        free(first->text);
        delete first;
        first = next;
    }
}

// Data sections: "name value" in each line, for numbers

char *VN_cusReadDataSection(FILE *file)
{
    std::string text;
    LineReader lines(file);
    std::string_view line;
    while (lines.next(&line) && line != "_END")
        if (line != "_DATA" && !line.empty())
            text += std::string(line) + "\n";
    return stringCopy(text.c_str());
}

custom_value_struct *VN_cusParseDataString(VN_CustomDialog *dialog, const char *text, int)
{
    // The space after the name keeps "size" from matching "sizes 3". In "size 2.5" strtof starts
    // at that space and reads 2.5. An item whose name isn't found keeps its value.
    for (custom_value_struct *item = dialog->values.next; item; item = item->next)
        if (const char *line = strstr(text, (std::string(item->name) + " ").c_str()))
            item->fvalue = strtof(line + strlen(item->name), nullptr);
    return nullptr;
}

char *VN_cusEncodeDataString(VN_CustomDialog *dialog, float, custom_value_struct *)
{
    std::string text = "_DATA\n";
    for (const custom_value_struct *item = dialog->values.next; item; item = item->next)
        text += std::string(item->name) + " " + std::to_string(item->fvalue) + "\n";
    return stringCopy((text + "_END\n").c_str());
}

// Descriptions

VN_CustomShader *VN_shaderAllocate()
{
    ++sampleShaders.living;
    auto *shader = new VN_CustomShader{};
    shader->refCount = 1;
    return shader;
}

int VN_shaderInitialize(VN_CustomShader *shader, const char *name, const char *library,
                        VN_ShaderChapInfo *info)
{
    shader->name = stringCopy(name);
    shader->library = library ? stringCopy(library) : nullptr;
    shader->chapterInfo = info;
    return 1;
}

VN_CustomShader *VN_shaderCopy(VN_CustomShader *shader)
{
    ++shader->refCount;
    return shader;
}

int VN_shaderDispose(VN_CustomShader *shader)
{
    if (--shader->refCount > 0)
        return 1;
    vn_customValueListDispose(shader->dialog.values.next);
    free(shader->name);
    free(shader->library);
    delete shader;
    --sampleShaders.living;
    return 1;
}

VN_CustomDialog *VN_shaderGetDialog(VN_CustomShader *shader)
{
    if (!shader->loaded) {
        // The links point into the vector, so they are set in a local copy and then copied into
        // records that the dialog owns. The last item's next must be null, as sampleItem leaves
        // it, to end the list.
        std::vector<custom_value_struct> items = sampleShaders.items;
        for (size_t i = 1; i < items.size(); ++i)
            items[i - 1].next = &items[i];
        shader->dialog.values.next = items.empty() ? nullptr : vn_customValueListCopy(items.data());
        shader->loaded = 1;
    }
    return &shader->dialog;
}

// Calls are counted, so a shader that was activated twice is still active after one deactivation.
int VN_shaderSetActive(VN_CustomShader *shader, int active)
{
    return shader->activeCount += active ? 1 : -1;
}

int VN_shaderIsActive(VN_CustomShader *shader)
{
    return shader->activeCount > 0;
}

int VN_shaderGetSymbolType(VN_CustomShader *, const char *symbol, int *component, char **value)
{
    const std::string name(symbol, strcspn(symbol, "."));
    const char *part = strchr(symbol, '.');
    // The letters r and x are at 0 and 1, which both give component 1, and a at 6 gives 4. Without
    // the check of part[1], strchr would find the terminating zero for a symbol that ends in a
    // dot.
    const char *letter = part && part[1] ? strchr("rxgybza", part[1]) : nullptr;
    *component = letter ? int(letter - "rxgybza") / 2 + 1 : 0;
    if (value)
        *value = sampleShaders.fields.empty() ? nullptr : stringCopy(sampleShaders.fields.c_str());
    const auto type = sampleShaders.types.find(name);
    return type == sampleShaders.types.end() ? 0 : type->second;
}

// Elements that texts name

void VN_deleteStringElements(char **names, VN_ElemDict *dict, int chapter, int existing)
{
    VN_filterElemTokens(names, dict, chapter, existing, VN_verifyDatabaseElementName);
}

void VN_processStringRelations(__VN_UDF *shader, VN_ElemDict *dict, int chapter, int arrayId,
                               const char *names, int)
{
    const std::string list = names;
    for (size_t start = 0; start < list.size();) {
        // For the last name find returns npos, which std::min cuts to the length. In "glass water"
        // the names end at 5 and 11, and start then becomes 12, which ends the loop.
        const size_t end = std::min(list.find(' ', start), list.size());
        const int index = VN_getElemId(list.substr(start, end - start).c_str(), dict, chapter);
        VN_elemdictAddUDFElemRelation(shader, dict, VN_elemdictGetElem(dict, chapter, index), chapter,
                                      arrayId);
        start = end + 1;
    }
}
