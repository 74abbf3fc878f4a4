/*
 * Turns the triangles of a frame into finished lines. A Picture indexes the waiting spans and
 * lists the steps that apply, in this order: colouring, refinement, blur, joining. Its render()
 * hands them to a vn_RowWork, whose threads run them on bands of rows; a complete line goes to
 * `finish` on any thread, then to `write` on the caller's. The local render() sends lines to the
 * output and fills in those that aren't sampled, while vn_sampleMoment() and vn_samplePicture()
 * pass them to callback functions. VN_database holds the limits of the sampled part and, in
 * `line`, the next line of output.
 */
#include "core/render/sampling/sampling.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/sampling/exposure.h"
#include "core/render/sampling/eye_samples.h"
#include "core/render/sampling/output.h"
#include "core/render/sampling/picture_writer.h"
#include "core/render/sampling/sample_filters.h"
#include "core/render/sampling/sample_refine.h"
#include "core/render/sampling/sample_rows.h"
#include "core/render/sampling/sample_spans.h"
#include "core/render/sampling/tag_rows.h"
#include "core/render/shading/shading.h"
#include "core/render/still_picture.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/object_pool.h"
#include "core/system/process.h"
#include "core/system/status.h"

namespace
{

// ---- The steps from samples to pixels

class Picture
{
  public:
    using TileFilter = std::function<bool(const vn_PictureArea &tile)>;

    // `rows` carries the limits from one step to the next, so each block below changes only what
    // differs for its own step. The steps keep `this`, so a Picture must stay where it was
    // constructed.
    Picture(bool adaptive, vn_TagRows &tags, const TileFilter *isWanted = nullptr)
        : tags(tags), isWanted(isWanted)
    {
        const VN_FrameState &frame = VN_database;
        const int scale = adaptive ? 1 : vn_samplesAPixel(), filterReach = 2 * scale - 2;
        const int blur = frame.margin(), edge = adaptive ? 1 : 0;

        // The samples that the picture needs, with a margin for the blur
        vn_SampleRows rows;
        rows.perLine = scale;
        rows.left = frame.colMin * scale - blur;
        rows.right = frame.colMax * scale + filterReach + blur + edge;
        rows.low = frame.lineMin * scale - blur;
        rows.high = frame.lineMax * scale + filterReach + blur + edge;
        rows.make = [this](int low, int high) { colour(steps[0], low, high); };
        steps.push_back(rows);

        // The first step has taken samples at the corners of pixels, which are one column and one
        // row more than the pixels. Pixel row 7 needs the corner rows 7 and 8, hence `above` is 1.
        if (adaptive) {
            --rows.right;
            --rows.high;
            rows.above = 1;
            addStep(rows, [this](const auto &corners, const auto &pixels, int low, int high) {
                refiner.refine(*currentWork, corners, pixels, low, high);
            });
        }
        // The blur uses up the margin: with a blur of 5, row 20 needs the rows 15 to 25 of the
        // step before, and 5 rows and columns fall away on each side.
        if (blur) {
            rows.left += blur;
            rows.right -= blur;
            rows.low += blur;
            rows.high -= blur;
            rows.below = rows.above = blur;
            focus.emplace();
            addStep(rows, [this](const auto &samples, const auto &blurred, int low, int high) {
                focus->blur(samples, blurred, low, high);
            });
        }
        if (scale > 1) {
            // Starting afresh sets perLine back to 1, since vn_RowWork needs one row for each line
            // in the last step. If this step is left out, the scale is 1 and the rows are lines
            // already.
            rows = vn_SampleRows();
            rows.left = frame.colMin;
            rows.right = frame.colMax;
            rows.low = frame.lineMin;
            rows.high = frame.lineMax;
            rows.ratio = scale;
            rows.above = filterReach;
            addStep(rows, vn_joinSamples);
        }
    }

    // Gets the samples of a line of the picture, beginning at VN_database.colMin
    using LineWork = std::function<void(VN_RGBAZO *samples, int line)>;

    // Calls finish(...) for each line as soon as it is complete, on any thread, and write(...) for all lines from the
    // top down, on the caller's thread
    void render(const LineWork &finish, const LineWork &write)
    {
        vn_SampleRows &last = steps.back();
        // Call render() once for each Picture, since the last step is replaced by one that keeps a
        // reference to `finish`. A band counts as done only after this function returns, so
        // `write` gets no line before `finish` is through with it.
        last.make = [&last, &finish, make = std::move(last.make)](int low, int high) {
            make(low, high);
            for (int line = high; line >= low; --line)
                finish(last.row(line), line);
        };
        vn_RowWork work(steps, VN_database.lineMin, VN_database.lineMax);
        // colour() and the refinement step use this pointer on all threads, so it must be set
        // before run().
        currentWork = &work;
        work.run([&](int line) { write(last.row(line), line); });
    }

  private:
    // Adds a step; make(rows of the step before, its own rows, low, high) fills its rows
    template <class Make>
    void addStep(const vn_SampleRows &rows, Make make)
    {
        // The step finds its rows by index, since push_back may move the elements of `steps`.
        const size_t index = steps.size();
        steps.push_back(rows);
        steps[index].make = [this, index, make](int low, int high) {
            make(steps[index - 1], steps[index], low, high);
        };
    }

    // Rows are coloured in blocks that fit into the cache.
    static constexpr int blockWidth = 128;

    // Entry i of `covered` belongs to entry i of `triangles`. A triangle may occur several times,
    // once for each part that is covered.
    struct Block {
        std::vector<tn *> triangles;        // only those that may cover a sample: many are too small
        std::vector<vn_SampleTile> covered; // the samples that each triangle may cover
    };
    struct ColouredBlocks {
        vn_EyeSamples samples; // of one block, numbered row by row from the bottom
        std::vector<Block> blocks;
    };

    void colour(const vn_SampleRows &rows, int low, int high)
    {
        const VN_ObjectPool<ColouredBlocks>::PooledObject pooled(spares);
        auto &[samples, blocks] = *pooled;
        const int margin = VN_database.margin();
        blocks.resize(size_t(rows.right - rows.left) / blockWidth + 1);
        // Spans are numbered from the outer edge of the margin, so that sample column -margin is
        // their column 0.
        findTriangles(blocks, {rows.left + margin, rows.right + margin, low + margin, high + margin});

        int left = rows.left;
        for (const Block &block : blocks) {
            const int width = std::min(blockWidth, rows.right - left + 1);
            // Rows are blockWidth apart even in a narrower last block, so that sample numbers
            // agree with those in `covered`: with `low` at 40, row 42 begins at 2 x 128 = 256.
            samples.begin(blockWidth * (high - low + 1), block.triangles);
            for (int row = low; row <= high; ++row)
                samples.aimRow((row - low) * blockWidth, width, left, row);
            vn_forTriangles(block.triangles, [&](size_t number, const vn_EyeTriangle &triangle) {
                samples.intersect(triangle, int32_t(number), block.covered[number]);
            });
            samples.finish();
            for (int row = low; row <= high; row += tileHeight) {
                currentWork->poll();
                for (int i = 0; i < width; i += tileWidth)
                    colourTile(samples, (row - low) * blockWidth + i, std::min(tileWidth, width - i),
                               std::min(tileHeight, high - row + 1), rows, left + i, row);
            }
            left += blockWidth;
        }
    }

    void findTriangles(std::vector<Block> &blocks, const vn_SampleWindow &window) const
    {
        // Blocks from the pool may still list the triangles of their last use. clear() keeps their
        // memory for the new ones.
        for (auto &[triangles, covered] : blocks) {
            triangles.clear();
            covered.clear();
        }
        spans.visit(std::min(window.high, spans.highest()), std::max(window.low, 0),
                    [&](const vn_SampleSpan &span) {
                        vn_coverSamples(span, window, [&](const vn_SampleWindow &covered) {
                            const int low = covered.low - window.low, height = covered.high - covered.low + 1;
                            const auto end = unsigned(covered.right - window.left + 1);
                            // Splits the columns at the borders of blocks. Columns 100 to 300 of
                            // the window give an `end` of 301 and become 28 columns in block 0,
                            // 128 in block 1 and 45 in block 2.
                            unsigned column = unsigned(covered.left - window.left), width;
                            for (; column < end; column += width) {
                                const unsigned columnInBlock = column % blockWidth;
                                width = std::min(end - column, blockWidth - columnInBlock);
                                Block &block = blocks[column / blockWidth];
                                block.triangles.push_back(span.triangle);
                                block.covered.push_back(
                                    {low * blockWidth + int(columnInBlock), int(width), height, blockWidth});
                            }
                        });
                    });
    }

    // Samples are coloured in tiles, since rays from neighbours in both directions to a light are similar.
    static constexpr int tileWidth = 8, tileHeight = vn_mostBundled / tileWidth;

    void colourTile(vn_EyeSamples &samples, int first, int width, int height, const vn_SampleRows &rows,
                    int left, int low)
    {
        // The tile is measured in samples, not pixels, and several threads may ask at once.
        // Samples of a refused tile aren't written, so their memory keeps what it held before.
        if (isWanted && !(*isWanted)({left, low, width, height}))
            return;
        VN_RGBAZO *colours[tileHeight];
        for (int row = 0; row < height; ++row)
            colours[row] = rows.at(left, low + row);
        samples.colour({first, width, height, blockWidth}, colours);
        for (int row = 0; VN_ren.dotabs && row < height; ++row)
            for (int i = 0; i < width; ++i)
                tags.mark(samples.models(first + row * blockWidth + i), left + i, low + row);
    }

    vn_TagRows &tags;
    const TileFilter *isWanted; // null: all samples are needed
    // Must be declared before `refiner`, which is constructed with a reference to it.
    const vn_SpanIndex spans;
    vn_PixelRefiner refiner{spans};
    static VN_ObjectPool<ColouredBlocks> spares;
    std::vector<vn_SampleRows> steps;
    vn_RowWork *currentWork = nullptr; // valid during render()
    std::optional<vn_FocusBlur> focus;
};

// Memory of the last picture, for the next one: the first access to new memory takes as long as filling it.
VN_ObjectPool<Picture::ColouredBlocks> Picture::spares;

// ---- Lines to the output

// Opens the file for depths, beside the picture. If that fails, the picture is rendered without it.
std::unique_ptr<NewFile> openDepths()
{
    if (!VN_ren.zinfo || !VN_ren.outtofil)
        return nullptr;

    const std::string path = vn_framePath("Zpic");
    auto file = std::make_unique<NewFile>(path.c_str());
    if (file->file())
        return file;
    vn_printMessage(VN_SEVERITY_ERROR, "Cannot open output file : %s", path.c_str());
    return nullptr;
}

void tellBeginning()
{
    if (!VN_standaloneRenderer)
        return;
    // Fields are shown counting from 1: field 0 of frame 12 appears as 12.1.
    if (VN_ren.onfields)
        vn_printMessage(VN_SEVERITY_STATUS, "begin to render frame %d.%d ...\n", VN_ren.rcurfrm,
                        VN_ren.curfield + 1);
    else
        vn_printMessage(VN_SEVERITY_STATUS, "begin to render frame %d...\n", VN_ren.rcurfrm);
}

// Without an exposure, all samples are taken. With one, tiles that it doesn't want sharp are
// skipped, and addMovement() gets each sampled line before vn_finishLine() does.
void render(bool adaptive, vn_Exposure *exposure)
{
    tellBeginning();

    const VN_FrameState &frame = VN_database;
    const vn_PictureArea area = vn_renderedArea();

    vn_TagRows ownTags;
    vn_TagRows &tags = exposure ? exposure->tags : ownTags;
    // Called only if there is an exposure. It must outlive `picture`, which keeps a pointer to it.
    const Picture::TileFilter isWanted = [=](const vn_PictureArea &tile) {
        return exposure->isSharpWanted(tile);
    };
    Picture picture(adaptive, tags, exposure ? &isWanted : nullptr);
    const std::unique_ptr<NewFile> depths = openDepths();
    FILE *depthFile = depths ? depths->file() : nullptr;
    const auto write = [&] {
        vn_renInterruptPoll();
        tags.write(frame.line);
        VN_Output(area.left, area.low, area.width, depthFile);
    };
    const auto writeOthers = [&](int last) { // as background, or with the pixels of the last frame
        while (frame.line >= last) {
            vn_beginLine(frame.line);
            write();
        }
    };

    // Lines above the first sampled one are written only when samples arrive, or the other cores would wait meanwhile.
    VN_database.line = VN_ren.resume ? frame.lineMax : area.high();
    const auto finish = [&](const VN_RGBAZO *samples, int line) {
        vn_finishLine(line, frame.colMin, samples, frame.colMax - frame.colMin + 1);
    };
    const auto finishNow = [&](VN_RGBAZO *samples, int line) {
        if (exposure)
            exposure->addMovement(samples, line);
        // With dither, lines are left to writeNow(), which finishes them one after another from
        // the top down. Here several threads may finish lines at once.
        if (!VN_ren.dither)
            finish(samples, line);
    };
    const auto writeNow = [&](VN_RGBAZO *samples, int line) {
        // Fills the gap above the first sampled line. For later lines there is nothing to fill,
        // since `line` is already the next one.
        writeOthers(line + 1);
        if (VN_ren.dither)
            finish(samples, line);
        write();
    };
    // Nothing needs to be sampled then: each line starts as background in a new row, so that
    // nothing of the line before remains, and gets its movement. Without the test of the columns,
    // a range such as 10 to 5 would make the row's size wrap to a huge number.
    if (exposure && exposure->isEverythingMoving && frame.colMin <= frame.colMax) {
        for (int line = frame.lineMax; line >= frame.lineMin; --line) {
            std::vector<VN_RGBAZO> row(size_t(frame.colMax - frame.colMin) + 1, vn_background());
            finishNow(row.data(), line);
            writeNow(row.data(), line);
        }
    } else if (frame.colMin <= frame.colMax && frame.lineMin <= frame.lineMax) {
        picture.render(finishNow, writeNow);
    }
    // Writes the lines below the last sampled one, or all that are left if nothing was sampled.
    writeOthers(area.low);

    // Must come after the last line, which may still add depths. A failure costs only the depths
    // and a message, and the picture stands.
    if (depths && !depths->keep())
        vn_printMessage(VN_SEVERITY_ERROR, "The depths of frame %d are incomplete (check disk space)",
                        VN_ren.rcurfrm);
}

} // namespace

// Takes samples without refinement and without output. `take` gets each line as soon as it is
// complete, on any thread and in no set order, so it must bear calls at the same time. If the
// sampled part is empty, it isn't called.
void vn_sampleMoment(vn_TagRows &tags, const std::function<bool(const vn_PictureArea &tile)> &isWanted,
                     const std::function<void(const VN_RGBAZO *samples, int row)> &take)
{
    const VN_FrameState &frame = VN_database;
    if (frame.colMin <= frame.colMax && frame.lineMin <= frame.lineMax)
        Picture(/*adaptive=*/false, tags, &isWanted).render(take, [](const VN_RGBAZO *, int) {});
}

void vn_samplePicture(bool adaptive, const std::function<void(VN_RGBAZO *row, int line)> &write)
{
    const VN_FrameState &frame = VN_database;
    // One row serves for all lines, since they arrive one by one on the caller's thread; `write`
    // must copy what it wants to keep. Samples replace only colMin to colMax: with 100 to 199, the
    // other columns keep the background set here, which isn't renewed for each line.
    std::vector<VN_RGBAZO> row(size_t(frame.xMax) + 1, vn_background());
    vn_TagRows tags;
    Picture(adaptive, tags)
        .render([](const VN_RGBAZO *, int) {},
                [&](const VN_RGBAZO *samples, int line) {
                    std::copy_n(samples, frame.colMax - frame.colMin + 1, row.begin() + frame.colMin);
                    write(row.data(), line);
                });
}

// Takes the same number of samples for each pixel, vn_samplesAPixel() in each direction;
// `exposure` may be null.
void VN_sample(vn_Exposure *exposure)
{
    render(/*adaptive=*/false, exposure);
}

// Samples the corners of pixels and leaves further samples to the refiner; `exposure` may be null.
void VN_supersample(vn_Exposure *exposure)
{
    render(/*adaptive=*/true, exposure);
}
