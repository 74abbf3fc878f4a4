/*
 * Saves a clip's pixels, or the whole clip, into the open undo step just before they change.
 * vn_paintStartRemember opens a step and divides the picture into cells, vn_undoAreaSave copies
 * each touched cell once, and vn_paintStopRemember closes the step and clears the marks. A record
 * holds the other state and swaps it with the clip's, so the same record serves undo and redo in
 * turn. The cells are shared by the whole file, so only one step can be open at a time, and the
 * current clip must stay the same until it is closed.
 */
#include "editor/paint/history.h"

#include <algorithm>
#include <utility>

#include "core/matter/texture2d.h"
#include "editor/paint/clips.h"
#include "editor/paint/picture_view.h"

static constexpr int cellSide = 16; // pixels

// Which cells the open step has saved, row by row
static struct {
    int columns = 0, rows = 0;
    std::vector<uint8_t> isKept;
} cells;

// ---- Steps

// Also ends the stroke: the pixels that it has covered count as uncovered again.
static void forgetCells()
{
    // Clears the coverage in saved cells only, which is quicker than clearing the picture. It
    // relies on painted pixels having been saved through vn_undoAreaSave first.
    for (int row = 0; row < cells.rows; ++row)
        for (int column = 0; column < cells.columns; ++column) {
            if (!std::exchange(cells.isKept[size_t(row) * size_t(cells.columns) + size_t(column)], 0))
                continue;
            const vn_PaintPicture &picture = vn_paintSession->clip->picture;
            // The last cell of a row can be narrower: in a picture 40 pixels wide, column 2 begins
            // at 32 and has min(16, 8) = 8 pixels.
            const int width = std::min(cellSide, picture.width - column * cellSide);
            for (int y = row * cellSide; y < std::min((row + 1) * cellSide, picture.height) && width > 0; ++y)
                std::fill_n(vn_paintSession->covered.begin() + ptrdiff_t(y) * picture.width +
                                column * cellSide,
                            width, 0);
        }
}

void vn_paintStartRemember(VN_UndoList &list)
{
    VN_startRemember(&list);
    const vn_PaintPicture &picture = vn_paintSession->clip->picture;
    // Rounds up, so that a partial cell at the edge counts: 40 pixels give (40 + 15) / 16 = 3
    // columns.
    cells.columns = (picture.width + cellSide - 1) / cellSide;
    cells.rows = (picture.height + cellSide - 1) / cellSide;
    cells.isKept.assign(size_t(cells.columns) * size_t(cells.rows), 0);
    // Coverage of the right size is left as it is, since the end of the step before has already
    // cleared it.
    if (vn_paintSession->covered.size() != picture.pixels.size())
        vn_paintSession->covered.assign(picture.pixels.size(), 0);
}

void vn_paintStopRemember(VN_UndoList &list)
{
    VN_stopRemember(&list);
    forgetCells();
}

// Undo and redo alike exchange the saved state with the present one.
template <class Record>
static void storeRecord(vn_PaintClip &clip, Record record)
{
    // Taken before the record is moved into the function, as its vectors are empty afterwards.
    const int64_t size = record.size();
    VN_insertUndoNode(&clip.history, {size, [kept = std::move(record)]() mutable { kept.exchange(); }});
}

// ---- Pixels

namespace
{
// Holds the pixels of one or more areas, one after the other and row by row. It refers to the clip
// whose history stores it, so the clip must stay at its address.
class PixelRecord
{
  public:
    explicit PixelRecord(vn_PaintClip &painted) : clip(painted) {}

    // In index mode only the indexes are copied, as the colours can be found again through the
    // palette.
    void add(const vn_PaintArea &area)
    {
        areas.push_back(area);
        for (int y = area.y0; y <= area.y1; ++y)
            if (clip.mode == VN_PAINT_INDEXES)
                append(&indexes, clip.colours.picture.pixels, area, y);
            else
                append(&pixels, clip.picture.pixels, area, y);
    }

    bool isEmpty() const { return areas.empty(); }

    // Has to visit areas, rows and columns in the same order as add, because index simply counts
    // through the saved pixels.
    void exchange()
    {
        size_t index = 0;
        for (const vn_PaintArea &area : areas)
            for (int y = area.y0; y <= area.y1; ++y)
                for (int x = area.x0; x <= area.x1; ++x, ++index)
                    exchange(size_t(y) * size_t(clip.picture.width) + size_t(x), index);
    }

    int64_t size() const
    {
        return int64_t(pixels.size() * sizeof(uint32_t) + indexes.size() * sizeof(uint16_t) +
                       areas.size() * sizeof(vn_PaintArea));
    }

  private:
    template <class Pixel>
    void append(std::vector<Pixel> *kept, const std::vector<Pixel> &from, const vn_PaintArea &area,
                int y) const
    {
        const auto row = from.begin() + ptrdiff_t(y) * clip.picture.width;
        kept->insert(kept->end(), row + area.x0, row + area.x1 + 1);
    }

    void exchange(size_t pixelIndex, size_t savedIndex)
    {
        // The kind of saved data decides, not the clip's present mode.
        if (indexes.empty()) {
            std::swap(clip.picture.pixels[pixelIndex], pixels[savedIndex]);
            return;
        }
        vn_Palette &palette = clip.colours.palette;
        uint16_t &index = clip.colours.picture.pixels[pixelIndex];
        // Keeps the use counts true: if the pixel has index 3 and 5 is saved, entry 3 loses a use
        // and entry 5 gains one. After the swap, index already names the new entry.
        --palette.entries[index].useCount;
        std::swap(index, indexes[savedIndex]);
        ++palette.entries[index].useCount;
        clip.picture.pixels[pixelIndex] = palette.shown(index);
    }

    vn_PaintClip &clip;
    std::vector<vn_PaintArea> areas;
    std::vector<uint32_t> pixels; // of all areas: either colours or indexes
    std::vector<uint16_t> indexes;
};
} // namespace

// Call this before painting and only within an open step, as the marks get their size in
// vn_paintStartRemember. The corners may come in either order and may lie outside the picture.
void vn_undoAreaSave(const vn_PaintArea &area)
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    const vn_PaintArea pictureArea = clip.picture.area(), touched = area.ordered().within(pictureArea);
    if (touched.isEmpty())
        return;
    PixelRecord record(clip);
    // Corners are inclusive: columns 10 to 20 touch cells 0 and 1, so pixels 0 to 31 are saved.
    for (int row = touched.y0 / cellSide; row <= touched.y1 / cellSide; ++row)
        for (int column = touched.x0 / cellSide; column <= touched.x1 / cellSide; ++column) {
            // A cell saved earlier in this step may have been painted since, and undo needs its
            // first state.
            if (std::exchange(cells.isKept[size_t(row) * size_t(cells.columns) + size_t(column)], 1))
                continue;
            const int x = column * cellSide, y = row * cellSide;
            record.add(vn_PaintArea{x, y, x + cellSide - 1, y + cellSide - 1}.within(pictureArea));
        }
    if (!record.isEmpty())
        storeRecord(clip, std::move(record));
}

// ---- The whole picture

namespace
{
// Keeps full copies of everything that a change of size, crop or mode can affect, so it costs far
// more memory than a PixelRecord.
class ClipRecord
{
  public:
    explicit ClipRecord(vn_PaintClip &changed)
        : clip(changed), mode(changed.mode), picture(changed.picture), unreduced(changed.unreduced),
          indexes(changed.colours.picture), palette(changed.colours.palette)
    {
        if (clip.texture)
            crop = vn_paintCropOf(*clip.texture);
    }

    void exchange()
    {
        std::swap(clip.mode, mode);
        std::swap(clip.picture, picture);
        std::swap(clip.unreduced, unreduced);
        std::swap(clip.colours.picture, indexes);
        std::swap(clip.colours.palette, palette);
        // The present crop is read before the saved one is set, as arguments are evaluated before
        // the call. Otherwise redo would have no crop to return to.
        if (clip.texture)
            vn_paintCropSet(clip.texture, std::exchange(crop, vn_paintCropOf(*clip.texture)));
        // Comes after all swaps, so that the view and the information are renewed from the
        // complete state.
        vn_paintViewNewPicture();
        vn_paintMapInfo();
    }

    int64_t size() const
    {
        return int64_t((picture.pixels.size() + unreduced.pixels.size()) * sizeof(uint32_t) +
                       indexes.pixels.size() * sizeof(uint16_t) +
                       palette.entries.size() * sizeof(vn_PaletteEntry) + sizeof *this);
    }

  private:
    vn_PaintClip &clip;
    vn_PaintMode mode;
    vn_PaintPicture picture, unreduced;
    vn_IndexedPicture indexes;
    vn_Palette palette;
    vn_PaintCrop crop;
};
} // namespace

void vn_undoClipChangeSave()
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    // A clip without a picture has nothing to save, so no record is added.
    if (clip.picture)
        storeRecord(clip, ClipRecord(clip));
}
