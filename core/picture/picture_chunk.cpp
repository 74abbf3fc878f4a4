// Byte order of the VN_PictChunk in picture files.

#include "core/picture/picture.h"
#include "core/system/byteorder_records.h"

void VN_fix_VN_PictChunk(VN_PictChunk *chunk)
{
    vn_convertNumber(chunk->width);
    vn_convertNumber(chunk->height);
    vn_convertNumber(chunk->ratio);
    vn_convertNumber(chunk->fields);
    vn_convertNumber(chunk->pad);
}

DEFINE_RECORD_IO(VN_PictChunk, VN_fix_VN_PictChunk)
