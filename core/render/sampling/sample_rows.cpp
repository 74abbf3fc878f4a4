#include "core/render/sampling/sample_rows.h"

#include <algorithm>
#include <new>
#include <thread>
#include <utility>

#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/render/driver.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"

std::vector<vn_RowWork::Samples> vn_RowWork::kept;
std::mutex vn_RowWork::keptMutex;

static int floorDivide(int a, int b)
{
    return a >= 0 ? a / b : -((b - 1 - a) / b);
}

vn_RowWork::vn_RowWork(std::vector<vn_SampleRows> &steps, int lowestLine, int highestLine)
    : steps(steps), lowest(lowestLine), highest(highestLine),
      bands(highestLine / bandHeight - lowestLine / bandHeight + 1)
{
    for (Band &band : bands) {
        band.memory.resize(steps.size());
        band.begun.resize(steps.size());
        band.done.resize(steps.size());
    }
    for (vn_SampleRows &step : steps)
        step.rows.resize(step.high - step.low + 1);

    const std::lock_guard guard(keptMutex);
    spares = std::exchange(kept, {});
}

vn_RowWork::~vn_RowWork()
{
    constexpr size_t mostKept = (128 << 20) / sizeof(VN_RGBAZO);
    size_t nbSamples = 0;
    for (const Samples &samples : spares)
        nbSamples += samples.count;
    const std::lock_guard guard(keptMutex);
    if (nbSamples <= mostKept)
        kept = std::move(spares);
}

// The borders of bands don't depend on the part of the picture that is rendered, so that all samples are identical.
// Rows outside the picture belong to the first or last band.
int vn_RowWork::bandOf(const vn_SampleRows &step, int row) const
{
    const int line = std::clamp(floorDivide(row, step.perLine), lowest, highest);
    return highest / bandHeight - line / bandHeight;
}

void vn_RowWork::getRows(const vn_SampleRows &step, int band, int &low, int &high) const
{
    const int first = (highest / bandHeight - band) * bandHeight;
    low = band + 1 == int(bands.size()) ? step.low : first * step.perLine;
    high = band == 0 ? step.high : (first + bandHeight) * step.perLine - 1;
}

bool vn_RowWork::isReady(int step, int band) const
{
    if (bands[band].begun[step])
        return false;
    if (step == 0)
        return true;

    int low, high;
    getRows(steps[step], band, low, high);
    const vn_SampleRows &needed = steps[step - 1];
    const int last = bandOf(needed, low * steps[step].ratio - steps[step].below);
    for (int i = bandOf(needed, high * steps[step].ratio + steps[step].above); i <= last; ++i)
        if (!bands[i].done[step - 1])
            return false;
    return true;
}

// The number of bands above and below that may wait for a band in this step
int vn_RowWork::reachInBands(int step) const
{
    const int height = steps[step - 1].perLine * bandHeight;
    return (height - 1 + steps[step].below + steps[step].above) / height + 1;
}

size_t vn_RowWork::countSamples(int step, int band) const
{
    int low, high;
    getRows(steps[step], band, low, high);
    return high < low ? 0 : (size_t(steps[step].right - steps[step].left) + 1) * size_t(high - low + 1);
}

// Takes memory that finished bands have released, since the first access to new memory takes longer
// than filling it. Chooses the smallest block that is large enough, and leaves much larger ones to
// bands that need them.
vn_RowWork::Samples vn_RowWork::takeMemory(size_t count)
{
    if (count == 0)
        return {};
    {
        const std::lock_guard guard(lock);
        auto best = spares.end();
        for (auto i = spares.begin(); i != spares.end(); ++i)
            if (i->count >= count && i->count / 4 <= count &&
                (best == spares.end() || i->count <= best->count))
                best = i; // of equal blocks the last one, which may still be in the cache
        if (best != spares.end()) {
            Samples taken = std::move(*best);
            spares.erase(best);
            return taken;
        }
    }
    count += count / 4; // the next moment may need slightly wider rows
    Samples fresh;
    fresh.items.reset(static_cast<VN_RGBAZO *>(VN_malloc(count * sizeof(VN_RGBAZO))));
    if (!fresh.items)
        throw std::bad_alloc();
    fresh.count = count;
    return fresh;
}

void vn_RowWork::releaseSamples(int step, int band)
{
    Samples &samples = bands[band].memory[step];
    if (samples.count > 0)
        spares.push_back(std::exchange(samples, {}));
}

// Releases memory of the step before that only this band still needed
void vn_RowWork::releaseNeededSamples(int step, int band)
{
    const int reach = reachInBands(step), last = int(bands.size()) - 1;
    const auto isNeeded = [&](int other) {
        for (int i = std::max(other - reach, 0); i <= std::min(other + reach, last); ++i)
            if (!bands[i].done[step])
                return true;
        return false;
    };
    for (int i = std::max(band - reach, 0); i <= std::min(band + reach, last); ++i)
        if (!isNeeded(i))
            releaseSamples(step - 1, i);
}

// Does one step for a band, then the next steps for all bands that were waiting only for this one.
void vn_RowWork::make(int step, int band)
{
    vn_SampleRows &rows = steps[step];
    int low, high;
    getRows(rows, band, low, high);
    const size_t width = size_t(rows.right) - size_t(rows.left) + 1;
    bands[band].memory[step] = takeMemory(countSamples(step, band));
    VN_RGBAZO *samples = bands[band].memory[step].items.get();
    for (int row = low; row <= high; ++row)
        rows.rows[row - rows.low] = samples + width * size_t(row - low);
    rows.make(low, high);

    std::vector<int> next;
    {
        const std::lock_guard guard(lock);
        bands[band].done[step] = 1;
        ++made;
        if (step > 0)
            releaseNeededSamples(step, band);
        if (step + 1 == int(steps.size()))
            return;

        const int reach = reachInBands(step + 1);
        for (int i = std::max(band - reach, 0); i <= std::min(band + reach, int(bands.size()) - 1); ++i)
            if (isReady(step + 1, i)) {
                bands[i].begun[step + 1] = 1;
                next.push_back(i);
            }
    }
    for (int i : next)
        make(step + 1, i);
}

float vn_RowWork::finishedPart()
{
    const std::lock_guard guard(lock);
    const vn_Moment &moment = VN_database.moment;
    return (float(moment.number) + float(made) / float(bands.size() * steps.size())) / float(moment.count);
}

void vn_RowWork::tellProgress()
{
    if (VN_pictureProgress)
        VN_pictureProgress(finishedPart());
    vn_renInterruptPoll();
    lastPoll = std::chrono::steady_clock::now();
}

void vn_RowWork::poll()
{
    if (hasEnded.load(std::memory_order_relaxed))
        throw Ended();
    constexpr auto pause = std::chrono::milliseconds(50);
    if (std::this_thread::get_id() == caller && std::chrono::steady_clock::now() - lastPoll > pause)
        tellProgress();
}

void vn_RowWork::run(const std::function<void(int line)> &deliver)
{
    caller = std::this_thread::get_id();
    lastPoll = std::chrono::steady_clock::now();
    const int last = int(steps.size()) - 1;
    int delivered = 0;
    const auto deliverFinished = [&] {
        for (; delivered < int(bands.size()); ++delivered) {
            {
                const std::lock_guard guard(lock);
                if (!bands[delivered].done[last])
                    return;
            }
            int low, high;
            getRows(steps[last], delivered, low, high);
            for (int line = high; line >= low; --line)
                deliver(line);
            const std::lock_guard guard(lock);
            releaseSamples(last, delivered);
        }
    };

    VN_parallelFor(int64_t(bands.size()), /*batchSize=*/1, [&](int64_t band, int64_t) {
        try {
            make(/*step=*/0, int(band));
            if (std::this_thread::get_id() != caller)
                return;
            deliverFinished();
            tellProgress();
        } catch (const Ended &) { // another thread reports the reason
        } catch (...) {
            hasEnded = true;
            throw;
        }
    });
    deliverFinished();
}
