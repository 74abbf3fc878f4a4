// For effects: no program of this project calls it.
//
// Converts line files into vector pictures of QuickDraw: PICT, version 2, which contain only lines.

#include <errno.h>
#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <string>

#include "core/render/linefile.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/status.h"
#include "core/system/text.h"

static constexpr size_t macBinary = 128; // size of the MacBinary header, and of the blocks of such a file

namespace
{
// Opcodes of PICT version 2, each stored as a 16-bit word.
enum Opcode : int {
    CLIP = 0x0001,
    VERSION = 0x0011,
    LINE = 0x0020,
    LINE_FROM = 0x0021,
    END = 0x00FF,
    HEADER = 0x0C00
};

// Writes big-endian words of 16 bits
class Words
{
  public:
    explicit Words(size_t zeros) : text(zeros, 0) {}

    void put(std::initializer_list<int> values)
    {
        for (const int value : values) {
            // The high byte goes first. Only the low 16 bits of a value are kept, so callers must
            // stay in that range; -1 becomes FF FF.
            text += char(value >> 8);
            text += char(value);
        }
    }

    std::string text;
};

// Scales a drawing to the wanted width and turns it into the bytes of a picture. The height
// follows from the bounds: a drawing of 4 by 3 at 640 pixels becomes 480 high. Ask isPossible()
// before make(), which converts both sizes to integers.
class PictureMaker
{
  public:
    PictureMaker(const VN_FbndChunk &from, int pixels)
        : bounds(from), drawingWidth(from.xmax - from.xmin), drawingHeight(from.ymax - from.ymin),
          width(pixels), height(float(pixels) / (drawingWidth / drawingHeight))
    {
    }

    // This also refuses bounds without area: no height gives 0 here, no width gives infinity, and
    // NaN fails the comparisons.
    bool isPossible() const { return width >= 1 && width <= INT16_MAX && height >= 1 && height <= INT16_MAX; }

    std::string make(const vn_LineDrawing &lines, size_t headerSize) const
    {
        const int bottom = int(height), right = int(width);
        // A PICT file starts with 512 bytes that readers skip; a MacBinary header comes before
        // them.
        const size_t sizeOffset = headerSize + 512;
        Words out(sizeOffset);
        // The first word is a placeholder for the size, filled in at the end. The bounds in the
        // header are fixed-point numbers of two words, hence the 0 after `right` and `bottom`.
        out.put(
            {0, 0, 0, bottom, right, VERSION, 0x02FF, HEADER, -1, -1, 0, 0, 0, 0, right, 0, bottom, 0, 0, 0});
        // The clip region is a plain rectangle: 10 is its size in bytes, made up of this word and
        // four coordinates.
        out.put({CLIP, 10, 0, 0, bottom, right});
        lines.eachPolyline([&](const VN_Fcoor2D *points, int count) {
            out.put({LINE, downOf(points[0]), acrossOf(points[0])});
            for (int i = 1; i < count; ++i) {
                // LINE takes both a start and an end, LINE_FROM only an end and continues from the
                // pen. Three points become LINE p0 p1, LINE_FROM p2.
                if (i > 1)
                    out.put({LINE_FROM});
                out.put({downOf(points[i]), acrossOf(points[i])});
            }
        });
        out.put({END});
        out.text[sizeOffset] = char(out.text.size() >> 8);
        out.text[sizeOffset + 1] = char(out.text.size());
        return out.text;
    }

  private:
    // The vertical axis isn't reversed: the lowest point of the drawing is at the top.
    int downOf(const VN_Fcoor2D &p) const
    {
        // The height is rounded down as in make(), so the far edge of the drawing falls exactly on
        // `bottom`.
        return clamped((p.y - bounds.ymin) * (floorf(height) / drawingHeight));
    }
    int acrossOf(const VN_Fcoor2D &p) const { return clamped((p.x - bounds.xmin) * (width / drawingWidth)); }
    static int clamped(float value)
    {
        // NaN is the one value that differs from itself; it becomes 0, as converting it to int is
        // undefined. The limits are those of a 16-bit word.
        return value == value ? int(std::clamp(value, -32768.0f, 32767.0f)) : 0;
    }

    const VN_FbndChunk bounds;
    const float drawingWidth, drawingHeight, width, height;
};
} // namespace

static void addMacBinary(const std::string &name, std::string *file)
{
    // The length of the contents alone, so it must be taken before the padding below.
    const size_t length = file->size() - macBinary;
    std::string &bytes = *file;
    bytes[1] = char(std::min<size_t>(name.size(), 63));
    // Replaces as many bytes as it inserts, at most 63, so the fields behind the name keep their
    // offsets.
    bytes.replace(2, size_t(bytes[1]), name, 0, 63);
    bytes.replace(65, 8, "PICTVANT");
    bytes[73] = 4;
    for (int i = 0; i < 4; ++i)
        bytes[size_t(83 + i)] = char(length >> (24 - 8 * i));
    // Pads with zeros to whole blocks: 828 bytes become 7 blocks, or 896 bytes.
    bytes.resize((bytes.size() + macBinary - 1) / macBinary * macBinary, 0);
}

static bool writeFile(const char *name, const std::string &bytes)
{
    if (name[0] == '-')
        return fwrite(bytes.data(), 1, bytes.size(), stdout) == bytes.size() && fflush(stdout) == 0;

    NewFile target(name);
    // keep() comes last and only after a complete write, so a failed one doesn't replace an older
    // file.
    if (target.file() && fwrite(bytes.data(), 1, bytes.size(), target.file()) == bytes.size() &&
        target.keep())
        return true;
    vn_printMessage(VN_SEVERITY_ERROR, "%s: %s", name, strerror(errno));
    return false;
}

int VN_linWritePict(const char *lines, const char *picture, int width, int headerSize)
{
    vn_LineDrawing drawing;
    if (!lines || !picture || (headerSize != 0 && headerSize != int(macBinary)))
        return 0;
    if (!vn_linRead(lines, &drawing))
        return 0;
    const PictureMaker maker(drawing.bounds, width);
    // Checked before any output is built, so bad bounds or a bad width leave no file behind.
    if (!maker.isPossible()) {
        vn_printMessage(VN_SEVERITY_ERROR, "%s can't be %d pixels wide", VN_shortName(lines), width);
        return 0;
    }

    char *full = strAddSuffix(picture, "pict");
    const std::string name = full;
    free(full);
    std::string bytes = maker.make(drawing, size_t(headerSize));
    if (headerSize > 0)
        addMacBinary(VN_shortName(name.c_str()), &bytes);
    return writeFile(name.c_str(), bytes);
}
