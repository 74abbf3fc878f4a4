/*
 * Writes drawings as polylines into a line file and reads such files back into memory. The C
 * functions for writing share one static LineWriter, so a drawing goes through vn_linInit, moves
 * and draws, and vn_linClose before the next one starts. The writer gathers connected lines in a
 * buffer and puts out a record when the pen jumps, the buffer is full or the file is closed.
 * Reading checks the header first and then collects the records until the one with the count 0.
 */
#include "core/render/linefile.h"

#include <errno.h>
#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <memory>
#include <numeric>
#include <string>

#include "core/picture/picture.h"
#include "core/system/binary_file.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/new_file.h"
#include "core/system/status.h"
#include "core/system/text.h"

static constexpr uint8_t floatCoordinates = 0x20; // monochrome

// ---- Writing

namespace
{
class LineWriter
{
  public:
    bool open(const char *name)
    {
        char *full = strAddSuffix(name, "lin");
        path = full;
        free(full);
        // Drops segments left in the buffer, so that they can't get into the new file.
        count = 0;
        if (name[0] == '-') {
            stream = stdout;
            return true;
        }

        // For standard output `target` stays null, which is how close() tells the two cases apart.
        target = std::make_unique<NewFile>(path.c_str());
        stream = target->file();
        if (!stream)
            vn_printMessage(VN_SEVERITY_ERROR, "%s: %s", path.c_str(), strerror(errno));
        return stream;
    }

    void writeHeader(const VN_Vector &half)
    {
        VN_headerBinaryWrite(stream, /*comment=*/nullptr);
        BinaryWriter out{stream};
        out.write<uint32_t>(VN_LINE_ID);
        // Size and type of the coordinates, and two reserved bytes
        for (const uint8_t byte : {uint8_t(32), floatCoordinates, uint8_t(0), uint8_t(0)})
            out.write<uint8_t>(byte);
        for (const float bound : {-half.x, half.x, -half.y, half.y})
            out.write<float>(bound);
    }

    void move(const VN_Fcoor2D &to)
    {
        // A move to where the pen already is doesn't break the polyline, so lines that join end up
        // in one record. With no segments yet, the start point is simply replaced.
        if (count > 0 && isAtPen(to))
            return;
        flush();
        points[0] = to;
    }

    void draw(const VN_Fcoor2D &to)
    {
        // Lines without length are dropped. The pen keeps its stored position, so many tiny steps
        // are measured from there and add up until they count.
        if (isAtPen(to))
            return;
        // The count of a record is one byte. The 256th segment therefore starts a new record,
        // whose first point repeats the last one of the full record, so the polyline has no gap.
        // flush() leaves the points in place, which makes the copy possible.
        if (count == maxSegments) {
            flush();
            points[0] = points[maxSegments];
        }
        points[++count] = to;
    }

    bool close()
    {
        // The last polyline is still in the buffer and must go out before the zero that ends the
        // file.
        flush();
        BinaryWriter out{stream};
        out.write<uint8_t>(0);
        const bool isWhole = target ? target->keep() : out.isComplete();
        if (!isWhole)
            vn_tellUnfinished(path.c_str());
        target.reset();
        // From here on isOpen() is false, and moves and draws are ignored until the next
        // vn_linInit.
        stream = nullptr;
        return isWhole;
    }

    bool isOpen() const { return stream; }

  private:
    static constexpr int maxSegments = 255; // in a record

    static bool isNear(float value, float stored)
    {
        // The tolerance has a fixed and a relative part: about 0.00001 near 0, and about 0.001 at
        // 100.
        return fabs(double(value - stored)) <= 1e-5 + 1e-5 * fabs(double(value));
    }
    bool isAtPen(const VN_Fcoor2D &p) const
    {
        return isNear(p.x, points[count].x) && isNear(p.y, points[count].y);
    }

    void flush()
    {
        if (count > 0) {
            BinaryWriter out{stream};
            out.write<uint8_t>(uint8_t(count));
            // A polyline has one more point than segments: 3 segments are written as the byte 3
            // and 4 points.
            out.write(points, size_t(count) + 1);
        }
        count = 0;
    }

    std::string path;
    std::unique_ptr<NewFile> target; // null for standard output
    FILE *stream = nullptr;
    VN_Fcoor2D points[maxSegments + 1] =
        {};                           // of the current polyline; the last one is the position of the pen
    int count = 0;                    // number of its segments
};
} // namespace

static LineWriter writer;

int vn_linInit(const char *name, const VN_Vector *halfExtents)
{
    if (!name || !halfExtents || !writer.open(name))
        return 0;

    writer.writeHeader(*halfExtents);
    return 1;
}

void vn_linMove(float x, float y)
{
    if (writer.isOpen())
        writer.move({x, y});
}

void vn_linDraw(float x, float y)
{
    if (writer.isOpen())
        writer.draw({x, y});
}

int vn_linClose()
{
    // Returns 0 as well if no file is open.
    return writer.isOpen() && writer.close();
}

// ---- Reading

int64_t vn_LineDrawing::nbSegments() const
{
    // The 64-bit start value sets the type of the sum, which could otherwise outgrow an int.
    return std::accumulate(segments.begin(), segments.end(), int64_t(0));
}

static bool refuse(const char *text)
{
    VN_displayStatusError(text);
    return false;
}

static bool readHeader(BinaryReader &in, const char *name, vn_LineDrawing *drawing)
{
    const uint32_t magic = in.next<uint32_t>();
    drawing->version = in.next<float>();
    // read() returns how many characters it got, and the terminating zero goes right behind them.
    drawing->comment[in.read(drawing->comment, sizeof(VN_FileChunk::comment))] = 0;
    // The checks are skipped once the data has ended, so a short file gets the message about a bad
    // header and not a misleading one about its type.
    if (!in.ended && magic != VN_PICTURE_MAGIC)
        return refuse("The file magic number is wrong!\n");

    const uint32_t tag = in.next<uint32_t>();
    const uint8_t bits = in.next<uint8_t>(), type = in.next<uint8_t>();
    if (!in.ended && tag != VN_LINE_ID)
        return refuse("This is not a LINE file!\n");
    if (!in.ended && bits != 32)
        return refuse("Only 32 bit wide data is supported for now.\n");
    if (!in.ended && type != floatCoordinates)
        return refuse("Only the float data type is supported at the moment.\n");

    in.skip(sizeof(VN_LineChunk::reserved));
    for (float *bound :
         {&drawing->bounds.xmin, &drawing->bounds.xmax, &drawing->bounds.ymin, &drawing->bounds.ymax})
        *bound = in.next<float>();
    if (in.ended) {
        vn_printMessage(VN_SEVERITY_ERROR, "File %s has a bad header!\n", name);
        return false;
    }
    return true;
}

static void readPolylines(BinaryReader &in, vn_LineDrawing *drawing)
{
    // Holds the largest record: 255 segments have 256 points.
    VN_Fcoor2D points[256];
    while (const uint8_t count = in.next<uint8_t>()) {
        const size_t wanted = size_t(count) + 1;
        // A partial record is dropped before anything is stored, which keeps `segments` and
        // `points` in step for eachPolyline.
        if (in.read(points, wanted) < wanted)
            return;
        drawing->segments.push_back(count);
        drawing->points.insert(drawing->points.end(), points, points + wanted);
    }
}

bool vn_linRead(const char *name, vn_LineDrawing *drawing)
{
    *drawing = {};
    char *base = nullptr;
    FILE *file = VN_vantOpen(name, ".lin", "rb", /*directory=*/nullptr, &base, VN_REPORT_FAILURE);
    if (!file)
        return false;

    BinaryReader in{file};
    const bool isSound = readHeader(in, base, drawing);
    if (isSound)
        readPolylines(in, drawing);
    // The name is needed until here for the messages of readHeader.
    free(base);
    if (file != stdin)
        fclose(file);

    // Only the header decides: a file that breaks off among its polylines still counts as read.
    return isSound;
}
