#include "core/render/sampling/sampling.h"

#include <algorithm>
#include <memory>
#include <numeric>
#include <optional>
#include <string>
#include <vector>

#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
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
#include "core/system/check.h"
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
    explicit Picture(bool adaptive)
    {
        const VN_FrameState &frame = VN_database;
        const int scale = adaptive ? 1 : VN_ren.sampling, window = 2 * scale - 2;
        const int blur = frame.margin(), edge = adaptive ? 1 : 0;

        // Samples that the picture needs, and around them what the blur takes from there
        vn_SampleRows rows;
        rows.perLine = scale;
        rows.left = frame.colMin * scale - blur;
        rows.right = frame.colMax * scale + window + blur + edge;
        rows.low = frame.lineMin * scale - blur;
        rows.high = frame.lineMax * scale + window + blur + edge;
        rows.make = [this](int low, int high) { colour(steps[0], low, high); };
        steps.push_back(rows);

        if (adaptive) {
            --rows.right;
            --rows.high;
            rows.above = 1;
            addStep(rows, [this](const auto &corners, const auto &pixels, int low, int high) {
                refiner.refine(corners, pixels, low, high);
            });
        }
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
            rows = vn_SampleRows();
            rows.left = frame.colMin;
            rows.right = frame.colMax;
            rows.low = frame.lineMin;
            rows.high = frame.lineMax;
            rows.ratio = scale;
            rows.above = window;
            addStep(rows, vn_joinSamples);
        }
    }

    // write(row of samples by picture column) for all lines from the top
    void render(const std::function<void(VN_RGBAZO *row, int line)> &write)
    {
        const VN_FrameState &frame = VN_database;
        std::vector<VN_RGBAZO> background(frame.xMax + 1, vn_background());
        vn_RowWork work(steps, frame.lineMin, frame.lineMax);
        work.run([&](int number) {
            const VN_RGBAZO *row = steps.back().row(number);
            const int count = frame.colMax - frame.colMin + 1;
            VN_CHECK(vn_isAsKept(number, frame.colMin, row, count));
            VN_RGBAZO *const kept = vn_keptLine(number), *line = kept ? kept : background.data();
            std::copy_n(row, count, line + frame.colMin);
            write(line, number);
        });
    }

    vn_TagRows tags;

  private:
    // make(rows of the step before, its own rows, low, high)
    template <class Make>
    void addStep(const vn_SampleRows &rows, Make make)
    {
        const size_t own = steps.size();
        steps.push_back(rows);
        steps[own].make = [this, own, make](int low, int high) {
            make(steps[own - 1], steps[own], low, high);
        };
    }

    // What it takes to colour some rows
    struct Coloured {
        vn_EyeSamples samples;
        std::vector<tn *> triangles;         // those that cover a sample: most are too small
        std::vector<vn_SampleRange> covered; // by all of them, one after the other
        std::vector<size_t> ends;            // for each, in `covered`
    };

    void colour(const vn_SampleRows &rows, int low, int high)
    {
        const int width = rows.right - rows.left + 1;
        const VN_ObjectPool<Coloured>::Lent lent(spares);
        vn_EyeSamples &samples = lent->samples;
        const int margin = VN_database.margin();
        findTriangles(*lent, {rows.left + margin, rows.right + margin, low + margin, high + margin});

        samples.begin(width * (high - low + 1), lent->triangles);
        for (int row = low; row <= high; ++row)
            samples.aimRow((row - low) * width, width, rows.left, row);
        const vn_SampleRange *covered = lent->covered.data();
        vn_forTriangles(lent->triangles, [&](size_t number, tn *triangle) {
            const size_t from = number ? lent->ends[number - 1] : 0;
            samples.meet(vn_EyeTriangle(triangle), int32_t(number), covered + from,
                         lent->ends[number] - from);
        });
        samples.finish();
        for (int row = low; row <= high; row += tileHeight)
            for (int column = rows.left; column <= rows.right; column += tileWidth)
                colourTile(samples, rows, low, column, row, std::min(row + tileHeight - 1, high));
    }

    // The window's samples are numbered row by row from below.
    void findTriangles(Coloured &coloured, const vn_SampleWindow &window) const
    {
        auto &[samples, triangles, covered, ends] = coloured;
        const int width = window.right - window.left + 1;
        triangles.clear();
        covered.clear();
        ends.clear();
        spans.visit(std::min(window.high, spans.highest()), std::max(window.low, 0),
                    [&](const vn_SampleSpan &span) {
                        const size_t before = covered.size();
                        vn_coverSamples(span, window, [&](int row, int from, int to) {
                            const int start = (row - window.low) * width - window.left;
                            covered.push_back({start + from, start + to});
                        });
                        if (covered.size() == before)
                            return;
                        triangles.push_back(span.triangle);
                        ends.push_back(covered.size());
                    });
    }

    // Neighbours in both directions: their rays to the lights go the same way.
    static constexpr int tileWidth = 8, tileHeight = vn_mostBundled / tileWidth;

    void colourTile(vn_EyeSamples &samples, const vn_SampleRows &rows, int low, int left, int from, int to)
    {
        const int width = rows.right - rows.left + 1, count = std::min(tileWidth, rows.right - left + 1);
        int numbers[vn_mostBundled] = {}, *next = numbers;
        for (int row = from; row <= to; ++row, next += count)
            std::iota(next, next + count, (row - low) * width + left - rows.left);

        VN_RGBAZO colours[vn_mostBundled];
        samples.colour(numbers, int(next - numbers), colours);
        for (int row = from; row <= to; ++row)
            std::copy_n(&colours[(row - from) * count], count, rows.at(left, row));
        for (int i = 0; VN_ren.dotabs && i < next - numbers; ++i)
            tags.mark(samples.models(numbers[i]), left + i % count, from + i / count);
    }

    const vn_SpanIndex spans;
    vn_PixelRefiner refiner{spans};
    static VN_ObjectPool<Coloured> spares;
    std::vector<vn_SampleRows> steps;
    std::optional<vn_FocusBlur> focus;
};

// Of the last picture, for the next one: to touch fresh memory takes as long as to fill it.
VN_ObjectPool<Picture::Coloured> Picture::spares;

// ---- Lines to the output

// Depths lie beside the picture. Without a file the picture is made all the same.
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
    if (VN_ren.onfields)
        vn_printMessage(VN_SEVERITY_STATUS, "begin to render frame %d.%d ...\n", VN_ren.rcurfrm,
                        VN_ren.curfield + 1);
    else
        vn_printMessage(VN_SEVERITY_STATUS, "begin to render frame %d...\n", VN_ren.rcurfrm);
}

void render(bool adaptive)
{
    tellBeginning();

    const VN_FrameState &frame = VN_database;
    const vn_PictureArea area = vn_renderedArea();

    Picture picture(adaptive);
    const std::unique_ptr<NewFile> depths = openDepths();
    FILE *depthFile = depths ? depths->file() : nullptr;
    const auto writeOthers = [&](int from, int to) { // background, or what was sampled before
        for (int line = from; line >= to; --line) {
            if (VN_RGBAZO *kept = vn_keptLine(line))
                VN_Output(kept, area.left, area.low, area.width, depthFile);
            else
                vn_outputBackground(area.left, area.low, area.width, depthFile);
            picture.tags.write(line);
        }
    };

    VN_database.line = VN_ren.resume ? frame.lineMax : area.high();
    if (frame.colMin > frame.colMax || frame.lineMin > frame.lineMax) {
        writeOthers(VN_database.line, area.low);
    } else {
        writeOthers(VN_database.line, frame.lineMax + 1);
        picture.render([&](VN_RGBAZO *row, int line) {
            if (!VN_standaloneRenderer)
                vn_renInterruptPoll();
            VN_Output(row, area.left, area.low, area.width, depthFile);
            picture.tags.write(line);
        });
        writeOthers(frame.lineMin - 1, area.low);
    }

    if (depths && !depths->keep())
        vn_printMessage(VN_SEVERITY_ERROR, "The depths of frame %d are incomplete (check disk space)",
                        VN_ren.rcurfrm);
}

} // namespace

void vn_samplePicture(int adaptive, const std::function<void(VN_RGBAZO *row, int line)> &write)
{
    Picture(adaptive).render(write);
}

void VN_sample()
{
    render(false);
}

void VN_supersample()
{
    render(true);
}
