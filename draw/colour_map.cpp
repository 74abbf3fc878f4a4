// The colour map: kept aside while another program or dialog changes it, and saved to files. A file is an SGI image
// with four 16-bit numbers in each row: index, red, green, blue. The last four rows are the colours of the pop-up
// planes.

#include <errno.h>
#include <string.h>

#include <algorithm>
#include <array>
#include <vector>

#include "core/model/graflist/colour.h"
#include "core/model/graflist/gprops.h"
#include "core/system/binary_file.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/status.h"
#include "draw/colour_map.h"
#include "draw/interface_colours.h"
#include "platform/gl/gl.h"

static constexpr int MAP_COLOURS = 497, POPUP_COLOURS = 4, ROWS = MAP_COLOURS + POPUP_COLOURS;

void VN_colorGetMap()
{
    for (int i = 0; i < std::min(VN_colorNB, 12); ++i)
        gl::getmcolor(VN_colorFirst + i, &VN_colorGet[i][0], &VN_colorGet[i][1], &VN_colorGet[i][2]);
}

// The drawing layer gives access to the colour map only while a window is current.
class AnyWindow
{
  public:
    AnyWindow()
    {
        if (gl::winget() > 0)
            return;
        gl::noport();
        temporary = gl::winopen("Colours");
    }
    ~AnyWindow()
    {
        if (temporary > 0)
            gl::winclose(temporary);
    }
    AnyWindow(const AnyWindow &) = delete;

  private:
    int temporary = 0;
};

// Calls visit(row, index) for each colour, with the colour's planes as the draw mode.
template <class Visit>
static void forEachColour(const Visit &visit)
{
    const AnyWindow window;
    const int planes = gl::getdrawmode();
    gl::drawmode(gl::NORMALDRAW);
    for (int i = 0; i < MAP_COLOURS; ++i)
        visit(i, i);
    gl::drawmode(gl::PUPDRAW);
    for (int i = 0; i < POPUP_COLOURS; ++i)
        visit(MAP_COLOURS + i, i);
    gl::drawmode(planes);
}

static int16_t stored[2][ROWS][3];

void VN_colorMapStore(int slot)
{
    auto &map = stored[slot != 0];
    forEachColour(
        [&](int row, int index) { gl::getmcolor(index, &map[row][0], &map[row][1], &map[row][2]); });
    VN_gpropsSetPaletteEntries(map, /*on=*/1);
}

void VN_colorMapRestore(int slot)
{
    const auto &map = stored[slot != 0];
    forEachColour([&](int row, int index) { gl::mapcolor(index, map[row][0], map[row][1], map[row][2]); });
    VN_gpropsSetPaletteEntries(map, /*on=*/1);
}

// VERBATIM: 2 bytes for each number, not packed
static constexpr int IMAGE_MAGIC = 474, VERBATIM = 0x0002, HEADER_SIZE = 512;
static constexpr uint32_t COLOUR_MAP = 3;

static void writeHeader(BinaryWriter &out)
{
    for (const int value :
         {IMAGE_MAGIC, VERBATIM, 2, 4, ROWS, 1}) // two dimensions: 4 columns and ROWS rows; 1 channel
        out.write<uint16_t>(uint16_t(value));
    out.write<uint32_t>(0); // least and greatest number in the image
    out.write<uint32_t>(ROWS);
    out.write<uint32_t>(0);
    const std::array<uint8_t, 80> name = {};
    out.write<uint8_t>(name.data(), name.size());
    out.write<uint32_t>(COLOUR_MAP);
    const std::array<uint8_t, HEADER_SIZE - 108> rest = {}; // behind the 108 bytes above
    out.write<uint8_t>(rest.data(), rest.size());
}

int VN_colorMapSave(const char *path)
{
    NewFile target(path);
    if (!target.file()) {
        vn_printMessage(VN_SEVERITY_ERROR, "colorMapSave: cannot open output file %s...(%s)", path,
                        strerror(errno));
        return 0;
    }

    BinaryWriter out{target.file()};
    writeHeader(out);
    forEachColour([&](int row, int index) {
        int16_t colour[4] = {int16_t(row)};
        gl::getmcolor(index, &colour[1], &colour[2], &colour[3]);
        out.write<int16_t>(colour, 4);
    });

    return out.isComplete() && target.keep();
}

using Row = std::array<int16_t, 4>;

// Returns no rows if the file isn't a colour map.
static std::vector<Row> readRows(FILE *file)
{
    BinaryReader in{file};
    const int magic = in.next<uint16_t>(), storage = in.next<uint16_t>();
    in.skip(2);
    const int width = in.next<uint16_t>(), height = in.next<uint16_t>();
    if (magic != IMAGE_MAGIC || width != 4) {
        vn_printMessage(VN_SEVERITY_ERROR, "colorMapLoad: incorrect xsize for map file %d", width);
        return {};
    }
    in.skip(HEADER_SIZE - 10);

    std::vector<Row> rows(size_t(height), Row{});
    for (Row &row : rows)
        in.read(row.data(), row.size());
    if (storage != VERBATIM || height < POPUP_COLOURS || in.ended) {
        vn_printMessage(VN_SEVERITY_ERROR, "colorMapLoad: the map file is damaged");
        return {};
    }
    return rows;
}

int VN_colorMapLoad(const char *path)
{
    FILE *file = fopen(path, "r");
    if (!file) {
        vn_printMessage(VN_SEVERITY_ERROR, "colorMapLoad: cannot open input file %s...(%s)", path,
                        strerror(errno));
        return 0;
    }
    const std::vector<Row> rows = readRows(file);
    fclose(file);
    if (rows.empty())
        return 0;

    // A file may hold fewer colours than the map, in any order.
    const size_t normal = rows.size() - POPUP_COLOURS;
    std::array<const Row *, ROWS> wanted = {};
    for (size_t i = 0; i < normal; ++i)
        if (rows[i][0] >= 0 && rows[i][0] < MAP_COLOURS)
            wanted[size_t(rows[i][0])] = &rows[i];
    for (size_t i = 0; i < POPUP_COLOURS; ++i)
        wanted[MAP_COLOURS + i] = &rows[normal + i];
    forEachColour([&](int row, int index) {
        if (const Row *colour = wanted[size_t(row)])
            gl::mapcolor(index, (*colour)[1], (*colour)[2], (*colour)[3]);
    });
    return 1;
}
