/*
 * Weaves two fields into a full frame, splits a frame into its fields, and reads or writes frames
 * stored either way. Weaving and splitting both allocate their results with makeLike and then
 * distribute lines with copyRow. Reading loads the field files and weaves them; writing splits the
 * frame and saves the halves, and both dispose of the temporary fields themselves.
 */
#include "core/picture/picture_fields.h"

#include <utility>

#include "core/picture/picture.h"
#include "core/picture/picture_planes.h"
#include "core/system/status.h"

static bool makeLike(const VN_Picture &source, int height, vn_PictureField fields, VN_Picture *made)
{
    const vn_Planes planes = vn_newPlanes(source, source.width, height);
    if (planes == vn_Planes())
        return false;
    *made = source;
    made->height = int16_t(height);
    made->fields = fields;
    // Replaces every plane pointer copied from source, null ones included, so that the two
    // pictures never share a plane. Whatever planes `made` had before are not freed here.
    for (size_t i = 0; i < planes.size(); ++i)
        made->*vn_pictureChannels[i] = planes[i];
    return true;
}

static void copyRow(const VN_Picture &from, int row, VN_Picture *to, int toRow)
{
    for (const auto plane : vn_pictureChannels)
        if (from.*plane && to->*plane)
            std::copy_n(from.*plane + int64_t(row) * from.width, from.width,
                        to->*plane + int64_t(toRow) * to->width);
}

// Returns false so that a check can end in `|| refuse(...)`, which shows the message only if the
// conditions before it failed.
static bool refuse(const char *reason)
{
    VN_displayStatusError(reason);
    return false;
}

static bool isField(const VN_Picture &picture)
{
    return picture.fields == VN_FIELD_ODD || picture.fields == VN_FIELD_EVEN;
}

static bool fitTogether(const VN_Picture &a, const VN_Picture *b)
{
    if (!b)
        return isField(a) || refuse("Input picture is a full-frame. Should be odd or even !");
    if (a.width != b->width || a.height != b->height)
        return refuse("Input pictures do not have the same dimension !");
    return (a.fields == VN_FIELD_BOTH && b->fields == VN_FIELD_BOTH) ||
           (isField(a) && isField(*b) && a.fields != b->fields) ||
           refuse("Both pictures must be full, or one odd and one even.");
}

// Returns 1 or 0. `out` must be a different picture from `a` and `b`, because its planes are
// replaced before the lines are copied.
int VN_pictureField2Full(VN_Picture *a, VN_Picture *b, int order, VN_Picture *out)
{
    if (!a || !out || !fitTogether(*a, b))
        return 0;
    const bool isFull = a->fields == VN_FIELD_BOTH;
    if (!makeLike(*a, isFull ? a->height : 2 * a->height, VN_FIELD_BOTH, out))
        return refuse("The picture is too large");

    // Whether `a` has the lines 0, 2, 4 and so on
    const bool isFirst = isFull ? order != VN_ODD_ON_TOP
                                : a->fields == (order == VN_ODD_ON_TOP ? VN_FIELD_ODD : VN_FIELD_EVEN);
    const VN_Picture &other = b ? *b : *a, &top = isFirst ? *a : other, &low = isFirst ? other : *a;
    for (int y = 0; y < out->height; ++y)
        copyRow(y % 2 == 0 ? top : low, isFull ? y : y / 2, out, y);
    return 1;
}

bool vn_pictureSplit(const VN_Picture &full, VN_Picture *even, VN_Picture *odd)
{
    const int height = (full.height + 1) / 2;
    if (full.fields != VN_FIELD_BOTH)
        return refuse("Input picture should be full frame !");
    if (!makeLike(full, height, VN_FIELD_EVEN, even))
        return false;
    if (!makeLike(full, height, VN_FIELD_ODD, odd)) {
        VN_pictureDispose(even);
        return false;
    }
    for (int y = 0; y < 2 * height; ++y)
        copyRow(full, std::min(y, full.height - 1), y % 2 == 0 ? even : odd, y / 2);
    return true;
}

// ---- Files

static bool readQuietly(const std::string &name, VN_Picture *picture)
{
    VN_pictDisplayError(0);
    const bool isThere = VN_pictureRead(name.c_str(), picture);
    VN_pictDisplayError(1);
    return isThere;
}

// The order in `files` isn't needed, since each file says whether its field is odd.
bool vn_readFrame(const std::string &name, int frame, vn_FrameFiles files, VN_Picture *picture)
{
    const std::string file = frame < 0 ? name : name + "." + std::to_string(frame);
    if (files == VN_FRAME_WHOLE)
        return readQuietly(file, picture);

    // Zeroed because `second` is disposed of below even if its file couldn't be read.
    VN_Picture first = {}, second = {};
    if (!readQuietly(file + ".1", &first))
        return false;
    const bool hasBoth = readQuietly(file + ".2", &second);
    const bool isWoven = VN_pictureField2Full(&first, hasBoth ? &second : nullptr, VN_EVEN_ON_TOP, picture);
    VN_pictureDispose(&first);
    VN_pictureDispose(&second);
    return isWoven;
}

// Adds no frame number, unlike vn_readFrame: `name` must already contain it.
bool vn_writeFrame(const std::string &name, vn_FrameFiles files, VN_Picture *picture, const char *comment)
{
    if (files == VN_FRAME_WHOLE)
        return VN_pictureWrite(name.c_str(), picture, comment);

    VN_Picture even, odd;
    if (!vn_pictureSplit(*picture, &even, &odd))
        return false;
    const bool isEvenFirst = files == VN_FRAME_2_FIRST;
    // If the even field can't be written, the odd one isn't tried. If only the odd one fails, the
    // file of the even field remains.
    const bool isWritten = VN_pictureWrite((name + (isEvenFirst ? ".1" : ".2")).c_str(), &even, comment) &&
                           VN_pictureWrite((name + (isEvenFirst ? ".2" : ".1")).c_str(), &odd, comment);
    VN_pictureDispose(&even);
    VN_pictureDispose(&odd);
    return isWritten;
}
