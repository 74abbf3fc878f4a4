/*
 * Collects one bit for each pixel and tag while samples are taken, and copies them into the tag
 * picture afterwards. The constructor sizes a zeroed buffer from the rendered area and the number
 * of tags; mark sets bits in it, and write passes on one line with all its tags. Each line has its
 * own bytes, so threads on different lines need no lock, while pixels of one line share bytes.
 */
#include "core/render/sampling/tag_rows.h"

#include <string.h>

#include <algorithm>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/tag_image.h"
#include "core/model/model.h"

vn_TagRows::vn_TagRows()
{
    if (!VN_ren.dotabs || !VN_database.tags)
        return;
    image = VN_database.tags;
    rowSize = (image->width + 7) / 8;
    lowest = VN_database.lineMin;
    highest = VN_database.lineMax;
    left = vn_renderedArea().left;
    right = vn_renderedArea().right();
    const int nbLines = std::max(highest - lowest + 1, 0);
    bits.resize(size_t(nbLines) * image->nbChannels * rowSize);
}

uint8_t *vn_TagRows::bitsOf(int line, int tag)
{
    return &bits[(size_t(line - lowest) * image->nbChannels + tag) * rowSize];
}

void vn_TagRows::mark(const std::vector<int32_t> &models, int column, int row)
{
    const vn_Moment &moment = VN_database.moment;
    const int pixel = (column * moment.step + moment.column) / VN_ren.sampling,
              line = (row * moment.step + moment.row) / VN_ren.sampling;
    // Negative columns and rows need their own test, since -1 / 4 is 0 and would mark the first
    // pixel.
    if (!image || column < 0 || row < 0 || pixel < left || pixel > right || line > highest || line < lowest)
        return;

    for (int32_t index : models) {
        const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), chapters::models, index);
        const __VN_Model *model = vn_modelOf(elem);
        // The leftmost pixel is the highest bit: pixel 10 sets 0x20 in byte 1. Tags without a
        // channel are skipped.
        for (int i = 0; model && i < model->tags; ++i)
            if (const int tag = model->tagData[i]; tag >= 0 && tag < image->nbChannels)
                bitsOf(line, tag)[pixel / 8] |= uint8_t(0x80 >> pixel % 8);
    }
}

void vn_TagRows::write(int line)
{
    if (!image)
        return;

    for (int tag = 0; tag < image->nbChannels; ++tag)
        if (line >= lowest && line <= highest)
            memcpy(image->channels[tag][0], bitsOf(line, tag), rowSize);
        else
            memset(image->channels[tag][0], 0, rowSize);
    vn_tagWriteScanline(image->file, image, /*row=*/0);
}
