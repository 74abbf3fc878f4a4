// A shader instance in the record of its owner. Only a placeholder with its name and folder is stored, until a scene
// replaces it by the instance. Its fields have no codes, even in files without a table.

#include <algorithm>
#include <string.h>

#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/records.h"
#include "core/matter/udf.h"

// Some versions had another form, which contains nothing useful.
static void writeOldForm(RecordWriter &out)
{
    for (int text = 0; text < 3; ++text)
        VN_stringBinaryWrite(out.file, "");
    out.write<int16_t>(0);
    if (out.tagged) // the table has four codes, but readers without a table expect five fields
        out.write<int32_t>(0);
}

void vn_udfWrite(RecordWriter &out, const __VN_UDF *shader)
{
    if (vn_dbfileIsOldUdfVersion(out.version))
        return writeOldForm(out);

    VN_stringBinaryWrite(out.file, shader && shader->name ? shader->name : "");
    out.write<int32_t>(shader ? shader->active : 0);
    out.write<int32_t>(shader ? shader->internal : 0);
    // The first save of a new instance numbers it 1, which must not make its owner look changed.
    const int32_t order = shader ? shader->order : 0;
    out.write<int32_t>(shader && !shader->internal ? std::max(order, 1) : order);
}

static void drop(__VN_UDF *&shader)
{
    VN_udfDispose(shader);
    shader = nullptr;
}

static bool shaderField(RecordReader &in, int code, __VN_UDF *&shader)
{
    int32_t dropped = 0;
    switch (code) {
    case 1: {
        char *name = nullptr;
        storedText(in, name);
        if (!name || !name[0])
            drop(shader);
        if (shader)
            std::swap(shader->name, name);
        free(name);
        return true;
    }
    case 2:
        return shader ? stored<int32_t>(in, shader->active) : stored<int32_t>(in, dropped);
    case 3:
        return shader ? stored<int32_t>(in, shader->internal) : stored<int32_t>(in, dropped);
    case 4:
        return stored<int32_t>(in, shader ? shader->order : dropped);
    }
    return vn_fileSkipField(in.file, code);
}

static bool oldShaderField(RecordReader &in, int code)
{
    if (code >= 1 && code <= 3)
        free(VN_stringBinaryRead(in.file));
    else if (code == 4)
        in.next<int16_t>();
    else if (code == 5)
        in.next<int32_t>();
    else
        return vn_fileSkipField(in.file, code);
    return true;
}

bool vn_udfRead(RecordReader &in, __VN_UDF **slot, VN_ChapKind chapter)
{
    static constexpr uint16_t oldCodes[] = {1, 2, 3, 4, 5, 0}, codes[] = {1, 2, 3, 4, 0};
    const bool isOld = vn_dbfileIsOldUdfVersion(in.version);
    const uint16_t *listed = in.codes(RECORD_SHADER);

    __VN_UDF *shader = isOld ? nullptr : VN_udfAllocate();
    const uint16_t *code = listed ? listed : isOld ? oldCodes : codes;
    bool hasData = false;
    for (; *code && !in.ended && (isOld || *code != 5); ++code) // only the old form has a field 5
        hasData |= isOld ? oldShaderField(in, *code) : shaderField(in, *code, shader);

    // "NULL" means no shader only if the table has the codes; in lights it may be a real name.
    if (listed && *code == 0 && shader && shader->name && strcmp(shader->name, "NULL") == 0)
        drop(shader);
    if (shader && !shader->name)
        drop(shader);
    if (shader)
        shader->chapterId = VN_cid.id[chapter];
    VN_udfDispose(*slot);
    *slot = shader;
    return hasData;
}

void vn_udfDropInternal(__VN_UDF **slot)
{
    if (VN_udfIsInternal(*slot))
        drop(*slot);
}
