// The tags of points, as one byte each.

#include <arpa/inet.h>
#include <stdlib.h>

#include <algorithm>
#include <vector>

#include "core/model/control_points.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/exchange_commands.h"
#include "core/opensyst/custom_effect/exchange_streams.h"

// Sends the count as four bytes, highest first, then the tags. Three tags 1, 0, 1 become the bytes
// 0 0 0 3 1 0 1.
int vn_cusSendTags(const custom_command_list_struct *command)
{
    Outgoing out;
    const uint32_t count = htonl(uint32_t(command->nbTags));
    fwrite(&count, sizeof count, 1, out.file());
    if (command->nbTags > 0)
        fwrite(command->tags, 1, size_t(command->nbTags), out.file());
    return out.deliver(command);
}

int vn_cusWriteTags(custom_command_list_struct *command)
{
    __VN_Model *model = vn_cusSourceOf(command);
    if (!model)
        return vn_cusFail("Invalid model reference!");

    // Points of a run without flags count as untagged, so there is still one byte per point and
    // the positions match those that vn_cusReplaceTags() walks through.
    std::vector<uint8_t> tags;
    vn_PointRun run;
    for (int i = 0; vn_pointRun(model->definition, model->type, i, &run); ++i)
        for (int k = 0; k < run.count; ++k)
            tags.push_back(run.flags && vn_isTagged(run, k));
    free(command->tags);
    // At least one byte is requested, because malloc(0) may return null and a model without points
    // would then look like a failed allocation.
    command->tags = static_cast<uint8_t *>(malloc(std::max<size_t>(tags.size(), 1)));
    command->nbTags = command->tags ? int32_t(tags.size()) : 0;
    if (command->tags)
        std::copy(tags.begin(), tags.end(), command->tags);
    return vn_cusSendTags(command);
}

int vn_cusReplaceTags(const vn_CusRun &run, const custom_command_list_struct *command)
{
    const Incoming in(command);
    uint32_t count = 0;
    if (!in.file() || fread(&count, sizeof count, 1, in.file()) != 1)
        return vn_cusFail("Cannot read custom tag file.");
    __VN_Model *model = vn_cusSourceOf(command);
    if (!model)
        return vn_cusFail("Invalid model reference!");

    // Surplus tags are read too, so that the next command finds its data.
    count = ntohl(count);
    vn_PointRun points = {};
    int number = 0, index = 0;
    bool hasRun = vn_pointRun(model->definition, model->type, /*runIndex=*/0, &points);
    for (uint32_t i = 0; i < count; ++i, ++index) {
        const int tag = fgetc(in.file());
        if (tag == EOF)
            return vn_cusFail("Cannot read custom tag file.");
        // A loop, not a single test, so that empty runs are skipped. With runs of 4 and 3 points,
        // tag 4 finds index 4, moves on to run 1 and becomes its point 0.
        while (hasRun && index >= points.count) {
            hasRun = vn_pointRun(model->definition, model->type, ++number, &points);
            index = 0;
        }
        // Tags for a run without flags are dropped, but index still advances. Any byte other than
        // 1 clears the tag.
        if (hasRun && points.flags)
            vn_setTagged(points, index, tag == 1);
    }
    *run.changed = 1;
    return 1;
}
