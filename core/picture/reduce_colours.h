#pragma once

#include <functional>
#include <unordered_map>

#include "core/picture/palette.h"

struct VN_PictureRGBA;

// Reduces the number of colours in pictures.

// Called from time to time with the percentage done; returns false if the user stops the work
using vn_Progress = std::function<bool(int)>;

// The colour that replaces a group of similar colours: the middle of their range, or the average in which each colour
// counts once, or as often as it has pixels
enum vn_GroupColour { VN_CENTRE = 1, VN_AVERAGE_COLOUR, VN_AVERAGE_PIXEL };

// Counts the colours of one or more pictures, and makes a palette for all of them. channelBits: bits per channel;
// reduced as long as there are more than 65536 colours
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
    std::unordered_map<uint32_t, int64_t> counts; // number of pixels for each colour, red lowest
};

int vn_colourCountOf(const VN_PictureRGBA &picture, bool usesAlpha); // different colours at 8 bits a channel

// Puts the locked entries of the former palette in place of the most similar new ones. They keep their numbers if the
// new palette is large enough. Does nothing if there are more locked entries than new entries
void vn_keepLockedEntries(vn_Palette *made, const vn_Palette &former);

// Gives each pixel the most similar entry; if entries are selected, only these are used. dithers: spreads rounding
// errors to neighbouring pixels. False: the user stopped the work, and *mapped is unchanged
bool vn_mapToPalette(const VN_PictureRGBA &picture, const vn_Palette &palette, bool dithers, bool usesAlpha,
                     vn_IndexedPicture *mapped, const vn_Progress &progress = {});
