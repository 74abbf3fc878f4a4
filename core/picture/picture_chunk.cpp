// Byte order of the VN_PictChunk in picture files.

#include "core/picture/picture.h"
#include "core/system/byteorder_records.h"

void VN_fix_VN_PictChunk(VN_PictChunk *chunk)
{
    vn_turnNumber(chunk->width);
    vn_turnNumber(chunk->height);
    vn_turnNumber(chunk->ratio);
    vn_turnNumber(chunk->fields);
    vn_turnNumber(chunk->pad);
}

MOVES_RECORDS(VN_PictChunk, VN_fix_VN_PictChunk)
