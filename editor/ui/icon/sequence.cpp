// Numbered pictures with the same name in one icon. The existing frames are stored as ranges without gaps

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <memory>

#include "core/system/alloc.h"
#include "core/system/text.h"
#include "editor/ui/icon/environment.h"

// Keeps the frames of a picture sequence as sorted ranges in two parallel arrays, one of first and
// one of last frames. vn_pictIconAddToSeq finds the icon that a file belongs to, and
// vn_pictIconAddFrame extends, joins or inserts ranges so that neighbours are always separated by
// at least one missing frame.
static bool insertRange(VN_PictIcon *icon, int index, int frame)
{
    const size_t bytesAfter = size_t(icon->rangeCount - index) * sizeof(int32_t);
    // Both arrays grow before either is shifted, so a failure leaves the count and the stored
    // ranges as they were.
    for (int32_t **bounds : {&icon->rangeStart, &icon->rangeEnd}) {
        void *grown = VN_realloc(*bounds, size_t(icon->rangeCount + 1) * sizeof(int32_t));
        if (!grown)
            return false;
        *bounds = static_cast<int32_t *>(grown);
    }
    for (int32_t *bounds : {icon->rangeStart, icon->rangeEnd}) {
        memmove(bounds + index + 1, bounds + index, bytesAfter);
        bounds[index] = frame;
    }
    ++icon->rangeCount;
    return true;
}

static void removeRange(VN_PictIcon *icon, int index)
{
    // The count is lowered first, so the old end is now at rangeCount + 1.
    --icon->rangeCount;
    for (int32_t *bounds : {icon->rangeStart, icon->rangeEnd})
        std::copy(bounds + index + 1, bounds + icon->rangeCount + 1, bounds + index);
}

void vn_pictIconAddFrame(VN_PictIcon *icon, int frame)
{
    int32_t *&start = icon->rangeStart, *&end = icon->rangeEnd;
    // In 64 bits, one more or less than the frame can't overflow.
    const int64_t number = frame;
    int index = 0; // the first range that contains the frame, touches it, or lies behind it
    while (index < icon->rangeCount && end[index] < number - 1)
        ++index;
    // With 1-3 and 7-9, frame 5 stops at the second range but doesn't touch it, so 5-5 is inserted
    // between them. Frame 4 would extend the first range to 1-4.
    if (index == icon->rangeCount || start[index] > number + 1) {
        if (!insertRange(icon, index, frame))
            return;
    } else {
        start[index] = std::min(start[index], frame);
        end[index] = std::max(end[index], frame);
        // The frame may have closed the gap to the next range: 1-3 and 5-9 with frame 4 become 1-4
        // and 5-9, and then 1-9. A frame that is already present changes nothing.
        if (index + 1 < icon->rangeCount && start[index + 1] - int64_t(end[index]) <= 1) {
            end[index] = end[index + 1];
            removeRange(icon, index + 1);
        }
    }
    icon->first = start[0];
    icon->last = end[icon->rangeCount - 1];
    icon->hasNoGaps = icon->rangeCount == 1;
}

int VN_pictIconFrameInSeq(VN_PictIcon *icon, int frame)
{
    for (int i = 0; i < icon->rangeCount; ++i)
        if (icon->rangeStart[i] <= frame && frame <= icon->rangeEnd[i])
            return 1;
    return 0;
}

// Searches from the end: files are added in the order of their names, so the sequence is one of the last icons.
int vn_pictIconAddToSeq(const char *path, __VN_IconEnv *env)
{
    using Text = std::unique_ptr<char, void (*)(void *)>;
    const Text name(VN_strBaseName(path), free);
    const int frame = VN_strGetSeqNum(name.get());
    if (frame < 0)
        return 0;
    // Without its number the name can be compared with the labels of sequences, which
    // vn_pictIconMake shortened in the same way.
    const Text stem(VN_strStripSuffix(name.get()), free);
    for (__VN_Icon *icon = env->tail; icon; icon = icon->prev) {
        auto *picture = icon->kind == VN_ICONTAG_PIC ? static_cast<VN_PictIcon *>(icon->data) : nullptr;
        if (picture && picture->isSequence && vn_textsEqual(picture->label, stem.get())) {
            vn_pictIconAddFrame(picture, frame);
            return 1;
        }
    }
    // No sequence has this name yet, so the picture needs an icon of its own.
    return 0;
}
