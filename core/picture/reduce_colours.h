#pragma once

#include <functional>
#include <unordered_map>

#include "core/picture/palette.h"

struct VN_PictureRGBA;

// Pictures become pictures of few colours.

// Told in between, with the percentage; false: the user has enough
using vn_Progress = std::function<bool(int)>;

// What stands for a group of colours that are alike
enum vn_GroupColour { VN_CENTRE = 1, VN_AVERAGE_COLOUR, VN_AVERAGE_PIXEL };

// Counts the colours of one or more pictures, and makes a palette for all of them. bits: of a channel; they become fewer when
// there are more than 65536 colours
class vn_ColourCount
{
  public:
    vn_ColourCount(int channelBits, bool usesAlpha) : bits(channelBits), hasAlpha(usesAlpha) {}
    bool add(const VN_PictureRGBA &picture, const vn_Progress &progress = {});
    int size() const { return int(counts.size()); }
    vn_Palette palette(int size, vn_GroupColour kind) const;

  private:
    void coarsen();

    int bits;
    const bool hasAlpha;
    std::unordered_map<uint32_t, int64_t> counts; // pixels by colour, red lowest
};

int vn_colourCountOf(const VN_PictureRGBA &picture, bool usesAlpha); // of 8 bits

// Locked entries of the former palette take the place of what is most like them, at their own numbers. Nothing, when there
// are more of them than new entries
void vn_keepLockedEntries(vn_Palette *made, const vn_Palette &former);

// Each pixel gets the entry that is most like it, of the selected ones if there are any. dithers: what rounding takes from a
// pixel its neighbours get. False: stopped, *mapped is as it was
bool vn_mapToPalette(const VN_PictureRGBA &picture, const vn_Palette &palette, bool dithers, bool usesAlpha,
                     vn_IndexedPicture *mapped, const vn_Progress &progress = {});
