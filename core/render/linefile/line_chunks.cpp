// For effects: no program of this project calls these functions.
//
// They read and write the records between the header of a line file and its lines.

#include "core/render/linefile.h"
#include "core/system/byteorder_records.h"

void vn_fix_LineChunk(VN_LineChunk *chunk)
{
    vn_convertByteOrder(chunk->tag);
}

DEFINE_RECORD_IO(VN_LineChunk, vn_fix_LineChunk)

size_t VN_FbndChunk_fread(VN_FbndChunk *items, size_t size, size_t count, FILE *file)
{
    return vn_readNumbers(items, sizeof items->xmin, size, count, file);
}

size_t VN_FbndChunk_fwrite(const VN_FbndChunk *items, size_t size, size_t count, FILE *file)
{
    return vn_writeNumbers(items, sizeof items->xmin, size, count, file);
}

size_t VN_IbndChunk_fread(VN_IbndChunk *items, size_t size, size_t count, FILE *file)
{
    return vn_readNumbers(items, sizeof items->xmin, size, count, file);
}

size_t VN_IbndChunk_fwrite(const VN_IbndChunk *items, size_t size, size_t count, FILE *file)
{
    return vn_writeNumbers(items, sizeof items->xmin, size, count, file);
}
