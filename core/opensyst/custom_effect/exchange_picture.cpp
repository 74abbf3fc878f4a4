// Effects on pictures: they get the rendered picture, and composite another one over it, under it or by depth.

#include <algorithm>
#include <vector>

#include "core/matter/render/framestate.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/exchange_streams.h"
#include "core/opensyst/scene_hooks.h"
#include "core/picture/picture.h"
#include "core/system/binary_file.h"
#include "core/system/temporary_value.h"

// Lets compositing effects work on a rendered picture in place. vn_cusWorkOnPicture makes the
// picture the current one in vn_cusPicture and runs the instances at work. Their picture commands
// go through vn_cusExchangePicture, which sends the colours or depths, or composites a picture
// file row by row. Results are written to the planes that vn_cusPicture points to, so a later
// instance works on what the earlier ones left.
vn_CusPicture vn_cusPicture;

namespace
{

struct Pixel {
    int red, green, blue, alpha;
};

// Colours are premultiplied by alpha.
int blended(int top, int below, int alpha)
{
    // Top 100 with alpha 128 over 200 gives 200 * 127 / 255 + 100 = 199.6, rounded to 200 by the
    // added 0.5. The limit matters if the colours aren't premultiplied: 200 with alpha 0 over 100
    // would give 300.
    return std::min(255, int(below * ((255 - alpha) / 255.0) + top + 0.5));
}

Pixel over(const Pixel &top, const Pixel &below)
{
    // Alpha follows the same formula as the colours: 128 over 128 gives 192.
    return {blended(top.red, below.red, top.alpha), blended(top.green, below.green, top.alpha),
            blended(top.blue, below.blue, top.alpha), blended(top.alpha, below.alpha, top.alpha)};
}

// A row of a picture. alpha is null if the picture has none.
struct Row {
    // These point into planes owned by others. Setting a pixel changes the picture itself.
    uint8_t *red, *green, *blue, *alpha;

    // A picture without alpha counts as opaque, so nothing laid under it shows.
    Pixel at(int x) const { return {red[x], green[x], blue[x], alpha ? alpha[x] : 255}; }
    void set(int x, const Pixel &pixel) const
    {
        // The casts lose nothing as long as the values come from blended, which keeps them from 0
        // to 255.
        red[x] = uint8_t(pixel.red);
        green[x] = uint8_t(pixel.green);
        blue[x] = uint8_t(pixel.blue);
        if (alpha)
            alpha[x] = uint8_t(pixel.alpha);
    }
};

// Nearer points have greater depths.
void layRow(const Row &read, const float *readDepths, const Row &picture, float *depths, int command)
{
    for (int x = 0; x < vn_cusPicture.width; ++x) {
        // At equal depths the picture's own point stays in front. If either side has no depths, no
        // point is nearer.
        const bool isNearer = readDepths && depths && readDepths[x] > depths[x];
        // A read depth of -5 against -8 is nearer and goes over. Plain VN_CUS_COMPOSITE goes over
        // everywhere.
        const bool isOver = command == VN_CUS_COMPOSITE || isNearer;
        const Pixel own = picture.at(x), other = read.at(x);
        picture.set(x, isOver ? over(other, own) : over(own, other));
        // The depth follows the new front point, so that the next effect is compared with it.
        if (isNearer)
            depths[x] = readDepths[x];
    }
}

// Reads a picture file one row at a time into a single buffer, so a Row from row() holds its
// pixels only until the next readRow(). It can't be copied: a copy would point into the buffer of
// the original, and close the same file again.
class ReadPicture
{
  public:
    explicit ReadPicture(const std::string &path)
    {
        char comment[81];
        float version;
        isOpen = VN_pictureOpenFile(path.c_str(), &file, &size, &version, comment, &packets);
        // Channels that the file doesn't have keep these values.
        planes.assign(4 * size_t(std::max<int>(size.width, 1)), 0);
        uint8_t *plane = planes.data();
        for (uint8_t **channel : {&size.red, &size.green, &size.blue, &size.alpha}) {
            *channel = plane;
            plane += size.width;
        }
        // Without an alpha channel in the file, the picture read is opaque and hides what it is
        // laid over.
        std::fill_n(size.alpha, size.width, uint8_t(255));
    }
    ~ReadPicture()
    {
        if (isOpen)
            VN_pictureClose(file, packets);
    }
    ReadPicture(const ReadPicture &) = delete;
    ReadPicture &operator=(const ReadPicture &) = delete;

    bool isThere() const { return isOpen; }
    // Must be checked before rows are laid, because layRow goes by the width of vn_cusPicture for
    // both pictures.
    bool fits() const { return size.width == vn_cusPicture.width && size.height == vn_cusPicture.height; }
    bool readRow() { return VN_scanlineRead(file, packets, &size) != 0; }
    Row row() const { return {size.red, size.green, size.blue, size.alpha}; }

  private:
    VN_Picture size = {};
    FILE *file = nullptr;
    chanals *packets = nullptr;
    std::vector<uint8_t> planes;
    bool isOpen;
};

int composite(const custom_command_list_struct *command)
{
    if (command->processLink)
        return vn_cusFail("Composite reads a picture file, which no program can send.");
    ReadPicture read(vn_cusExchangePath(command->second, ".pic"));
    if (!read.isThere())
        return vn_cusFail("Cannot read custom picture file.");
    if (!read.fits())
        return vn_cusFail("The picture of the custom effect has another size.");
    const bool byDepth = command->type == VN_CUS_COMPOSITE_Z;
    // Opened for both commands, but only compositing by depth requires it.
    const Incoming depthFile(command, ".Zpic");
    if (byDepth && !depthFile.file())
        return vn_cusFail("Cannot open z file for reading.");

    BinaryReader in{depthFile.file()};
    // Stays empty without depth, so the loop over it reads nothing from the file.
    std::vector<float> depths(byDepth ? size_t(vn_cusPicture.width) : 0);
    for (int y = 0; y < vn_cusPicture.height && read.readRow(); ++y) {
        for (float &depth : depths)
            depth = in.next<float>();
        // If the depths end early, this whole row and all later ones get vn_noDistance, including
        // values already read for the row.
        if (in.ended)
            std::fill(depths.begin(), depths.end(), vn_noDistance);
        // Multiplied as size_t, since the product could overflow an int in a huge picture.
        const size_t start = size_t(y) * size_t(vn_cusPicture.width);
        const Row row = {vn_cusPicture.red + start, vn_cusPicture.green + start, vn_cusPicture.blue + start,
                         vn_cusPicture.alpha ? vn_cusPicture.alpha + start : nullptr};
        layRow(read.row(), byDepth ? depths.data() : nullptr, row,
               vn_cusPicture.z ? vn_cusPicture.z + start : nullptr, command->type);
    }
    return 1;
}

int writeDepths(const custom_command_list_struct *command)
{
    if (!vn_cusPicture.z)
        return vn_cusFail("The picture has no depth.");
    Outgoing out;
    BinaryWriter writer{out.file()};
    writer.write(vn_cusPicture.z, size_t(vn_cusPicture.width) * size_t(vn_cusPicture.height));
    return out.deliver(command, ".Zpic");
}

int writePicture(const custom_command_list_struct *command)
{
    // The planes are shared, not copied. Width and height must fit into 16 bits, so at most 32767.
    VN_Picture picture = {int16_t(vn_cusPicture.width),
                          int16_t(vn_cusPicture.height),
                          /*ratio=*/1,
                          VN_FIELD_BOTH,
                          VN_PICTURE_COMPLETE,
                          vn_cusPicture.red,
                          vn_cusPicture.green,
                          vn_cusPicture.blue,
                          vn_cusPicture.alpha};
    Outgoing out;
    return VN_fdpictureWrite(out.file(), &picture, "Custom Image") ? out.deliver(command, ".pic")
                                                                   : vn_cusFail("Cannot write image file.");
}

} // namespace

int vn_cusExchangePicture(const custom_command_list_struct *command)
{
    if (command->type == VN_CUS_IMAGE_RGBZ)
        return vn_cusFail("Write rgbz image not supported!");
    // Checked once for all commands below, which use the planes without asking again. Depth and
    // alpha can still be missing, and are checked where they are used.
    if (!vn_cusPicture.red)
        return vn_cusFail("There is no picture for the custom effect.");
    return command->type == VN_CUS_IMAGE     ? writePicture(command)
           : command->type == VN_CUS_IMAGE_Z ? writeDepths(command)
                                             : composite(command);
}

// ---- Rendered pictures

static bool isAtWork(const custom_effect_list_struct *effect)
{
    // vn_cusWorksOnPictures and vn_cusWorkOnPicture must share this condition, so that the first
    // is true exactly if the second has something to run.
    return effect->kind == VN_CUS_COMPOSITING && effect->icon && effect->active;
}

bool vn_cusWorksOnPictures()
{
    bool any = false;
    vn_cusEachInstance(
        [&](__VN_CustomStatus *, const custom_effect_list_struct *effect) { any |= isAtWork(effect); });
    return any;
}

void vn_cusWorkOnPicture(const vn_CusPicture &picture, float time)
{
    // Must stay alive until all instances have run, because their commands find the picture only
    // through this variable.
    const TemporaryValue current(vn_cusPicture, picture);
    vn_cusEachInstance([=](__VN_CustomStatus *module, custom_effect_list_struct *effect) {
        if (isAtWork(effect))
            vn_cusRunInstance(module, effect, time);
    });
}
