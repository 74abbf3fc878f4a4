// Byte order of the VN_PictChunk in picture files.

#include "core/picture/picture.h"
#include "core/system/byteorder_records.h"

void VN_fix_VN_PictChunk(VN_PictChunk *chunk)
{
    vn_convertByteOrder(chunk->width);
    vn_convertByteOrder(chunk->height);
    vn_convertByteOrder(chunk->ratio);
    vn_convertByteOrder(chunk->fields);
    vn_convertByteOrder(chunk->pad);
}

DEFINE_RECORD_IO(VN_PictChunk, VN_fix_VN_PictChunk)
