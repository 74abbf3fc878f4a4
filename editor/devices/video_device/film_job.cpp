/*
 * Checks film jobs and carries them out on the film recorder. vn_filmFault tests the settings
 * alone and is to be asked first; what depends on the size of a picture is tested once the picture
 * has been read. Moving and exposing both start with begin(), which opens the recorder, loads a
 * table and calibrates, in this order. For an exposure, each picture is read, scaled to its place
 * on the raster, passed through a gamma table and sent as three separate colours. The first
 * failure ends the whole job.
 */
#include "editor/devices/video_device/film_job.h"

#include <errno.h>
#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <array>
#include <fstream>
#include <iterator>
#include <utility>
#include <vector>

#include "core/picture/picture.h"
#include "core/picture/picture_edit.h"
#include "core/picture/picture_planes.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/status.h"
#include "editor/picture/screen_picture.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

static constexpr int linesOfUnit = 1024;

// Shows the reason and returns false in every case, so a caller can write "return refuse(...)" or
// "done || refuse(...)".
template <class... Values>
static bool refuse(const char *format, Values... values)
{
    vn_printMessage(VN_SEVERITY_ERROR, format, values...);
    return false;
}

// ---- Settings

std::string vn_filmFault(const vn_FilmJob &job)
{
    // A centred picture can move by half the raster either way, others by the whole raster.
    // Resolution 4 gives 4096 lines and a reach of 2048 if centred.
    const int raster = job.resolution * linesOfUnit, reach = job.isCentred ? raster / 2 : raster;
    const auto beyond = [&](const char *axis, int value) {
        return std::string(axis) + " translation (" + std::to_string(value) + ") is out of range.";
    };
    if (job.resolution != 2 && job.resolution != 4 && job.resolution != 8)
        return "The film recorder doesn't support the resolution " + std::to_string(job.resolution) + ".";
    if (job.copies < 1)
        return "Number of copies must be greater than or equal 1.";
    if (job.step == 0)
        return "Number of steps must not be null.";
    // The sign of the step must match the direction of the sequence, or the loop in
    // Exposures::make would make no round. If first and last are equal, either sign will do.
    if (job.last < job.first && job.step > 0)
        return "With a reverse sequence, the step must be less than 0.";
    if (job.last > job.first && job.step < 0)
        return "With a step less than 0, the sequence must be reverse.";
    // Written with a negation so that a value that is not a number is refused too; the tests of
    // blur and zoom below do the same.
    if (!(job.gamma > 0))
        return "Gamma must be greater than 0.";
    // What follows concerns place and scale, which prepare() works out itself for a fitted
    // picture.
    if (job.isFitted)
        return "";

    // Without centring, x and y count from the left and lower edge, so they can't be negative. The
    // lower limits below therefore only matter for centred pictures.
    if (!job.isCentred && (job.x < 0 || job.y < 0))
        return "Translation parameters are out of range.";
    if (job.x > reach || job.x < -reach)
        return beyond("X", job.x);
    if (job.y > reach || job.y < -reach)
        return beyond("Y", job.y);
    if (!(job.blur > 0.2f))
        return "Blur factor must be greater than 0.2";
    if (!(job.zoom > 0))
        return "Zoom factor must be greater than 0.";
    // Doubling sets its own factor of 2 in prepare(), so another zoom would be lost.
    if (job.isDoubled && job.zoom != 1)
        return "Replication can't co-exist with zoom option.";
    return "";
}

static bool sendTableFile(const std::string &name, FilmRecorder *recorder)
{
    std::ifstream file(name, std::ios::binary);
    if (!file)
        return refuse("Unable to open input file %s: %s", name.c_str(), strerror(errno));
    // The file needs at least tableSize bytes; what follows them is not read.
    std::vector<char> bytes(FilmRecorder::tableSize);
    if (!file.read(bytes.data(), std::ssize(bytes)))
        return refuse("Unable to read lut table from file.");
    return recorder->sendTable({reinterpret_cast<uint8_t *>(bytes.data()), bytes.size()}) ||
           refuse("Failed to send LUT file.");
}

static bool begin(const vn_FilmJob &job, FilmRecorder *recorder)
{
    const auto tell = [&](const char *step) {
        if (job.isVerbose)
            VN_displayStatus(step);
    };
    const char *path = getenv("VN_SOLSCSI");
    if (!recorder->open(path ? path : "/dev/scsi/sc0d4l0"))
        return refuse("Can't initialize the film recorder...");

    tell("Select table ...");
    // A table file goes before the number in job.table.
    if (!job.tableFile.empty()) {
        if (!sendTableFile(job.tableFile, recorder))
            return false;
    } else if (!recorder->selectTable(job.table)) {
        return refuse("Can't select table %d", job.table);
    }
    // Given sets replace a new calibration even if isCalibrated is on.
    if (job.calibration) {
        tell("Sending calsets...");
        if (!recorder->sendCalibration(*job.calibration))
            return refuse("Can't send the calsets to film recorder.");
    } else if (job.isCalibrated) {
        tell("Calibrating...");
        if (!recorder->calibrate())
            return refuse("Failed to calibrate the film recorder.");
    }
    if (job.isVerbose)
        printf("%s", recorder->settings().c_str());
    return true;
}

bool vn_filmMove(const vn_FilmJob &job, int frames)
{
    FilmRecorder recorder;
    if (!begin(job, &recorder))
        return false;
    return recorder.moveFilm(frames) ||
           refuse("Can't %s %d frame(s).", frames < 0 ? "rewind" : "advance", abs(frames));
}

// ---- Pictures

namespace
{
// Exposes the pictures of one job. The present name, area and colours are shared: make() sets the
// name and clears the colours, read() fills colours and area, and expose() sends them. The job is
// held by reference and must outlive the object.
class Exposures
{
  public:
    explicit Exposures(const vn_FilmJob &wanted) : job(wanted)
    {
        // Works the gamma curve out once for the 256 possible values. With gamma 2, 128 becomes
        // 255 * 0.252 + 0.499, cut to 64; 0 and 255 stay as they are.
        for (size_t i = 0; i < gamma.size(); ++i)
            gamma[i] = uint8_t(255 * pow(double(i) / 255, double(job.gamma)) + 0.499);
    }

    bool make()
    {
        if (!begin(job, &recorder))
            return false;
        // Runs in both directions: first 10, last 4 and step -3 give 10, 7 and 4. The 64-bit frame
        // can't overflow when it steps past the last one.
        for (int64_t frame = job.first; job.step > 0 ? frame <= job.last : frame >= job.last;
             frame += job.step) {
            name = job.name + (job.first == job.last ? "" : "." + std::to_string(frame)) + ".pic";
            // expose() only reads colours that are empty, so without this every later picture of a
            // fast job would show the first one again.
            colours = {};
            for (int copy = 1; copy <= job.copies; ++copy) {
                vn_printMessage(VN_SEVERITY_MESSAGE, "Sending data for picture %s ...", name.c_str());
                if (!expose())
                    return refuse("Operation abort for the picture %s.", name.c_str());
                vn_printMessage(VN_SEVERITY_STATUS, "Finished sending copy #%d for picture %s.", copy,
                                name.c_str());
                if (gl::inputPossible() && vn_ScreenPicture::isPressed())
                    return refuse("Stopped after copy #%d of %s.", copy, name.c_str());
            }
        }
        return true;
    }

  private:
    static constexpr const char *colourNames[] = {"red", "green", "blue"};

    void tell(const char *step, size_t colour) const
    {
        if (job.isVerbose)
            vn_printMessage(VN_SEVERITY_STATUS, "%s colour %s...", step, colourNames[colour]);
    }

    // Colours that are in memory are used again for the next copy. Slow jobs only keep one colour at a time.
    bool expose()
    {
        // A fast job reads the file once for all copies, a slow one three times for each copy: six
        // times for two copies.
        const size_t atOnce = job.isFast ? 3 : 1;
        for (size_t colour = 0; colour < 3; ++colour) {
            if (colours[colour].empty() && !read(colour, atOnce))
                return false;
            // Has to wait until the first colour is read, because read() computes the area.
            if (colour == 0 && !recorder.beginPicture(job.resolution * linesOfUnit, area))
                return refuse("Can't initialize the film recorder...");
            tell("Sending", colour);
            if (!recorder.sendColour(colours[colour], /*isLast=*/colour == 2))
                return refuse("Can't send color %s to the film recorder.", colourNames[colour]);
            // Emptying the colour frees its memory and makes the next copy read it again. A fast
            // job has no reading between the colours and pauses there instead, but not after the
            // last one.
            if (!job.isFast)
                colours[colour] = {};
            else if (colour < 2)
                irix::pause(/*seconds=*/1);
        }
        return true;
    }

    // Fills colours[first] and the next ones, count in all, and sets area. Returns false with
    // nothing stored if the picture can't be read or doesn't fit.
    bool read(size_t first, size_t count)
    {
        tell("Reading", first);
        VN_Picture picture = {};
        if (!VN_pictureRead(name.c_str(), &picture))
            return refuse("Image %s not found or illegal", name.c_str());
        // Drops the planes that are not wanted before the scaling, alpha among them in every case.
        // A slow job at green frees 0, 2 and 3. The null pointers keep VN_pictureDispose from
        // freeing them again.
        for (size_t i = 0; i < 4; ++i)
            if (i < first || i >= first + count)
                free(std::exchange(picture.*vn_pictureChannels[i], nullptr));
        const bool isPrepared = prepare(&picture);
        for (size_t i = first; isPrepared && i < first + count; ++i)
            storeColour(picture.*vn_pictureChannels[i], &colours[i]);
        // A slow job comes here for each colour, but the description is printed only with the
        // first.
        if (isPrepared && job.isVerbose && first == 0)
            describe();
        // Must come after storeColour, since show() may shrink the planes. The screen shows the
        // values without the gamma table.
        if (isPrepared && job.isShown)
            show(&picture);
        VN_pictureDispose(&picture);
        return isPrepared;
    }

    // Computes the size of the picture and its place on the raster.
    bool prepare(VN_Picture *picture)
    {
        const int raster = job.resolution * linesOfUnit, half = raster / 2;
        float zoom = job.zoom;
        // Fitting goes before doubling and zoom. At resolution 2, a picture of 720 x 486 is
        // enlarged by 2048 / 720 and becomes 2048 x 1382.
        if (job.isFitted)
            zoom = float(raster) / float(std::max(picture->width, picture->height));
        else if (job.isDoubled)
            zoom = 2;
        // The limits keep each side at 1 or more and the number within what int can hold, however
        // large the zoom is.
        const auto scaled = [=](int size) { return int(fminf(fmaxf(float(size) * zoom + 0.5f, 1), 1e6f)); };
        area = {0, 0, scaled(picture->width), scaled(picture->height)};
        if (area.width > raster || area.height > raster)
            return refuse("Picture too big to fit in the selected resolution.");

        // Frames of film are wider than high. Without a translation, the picture is at the lower edge of the frame.
        if (job.isFitted || job.isCentred) {
            // Coordinates start in the middle of the raster and y goes up. The fitted picture of
            // 2048 x 1382 gets left -1024 and top 691.
            area.left = -(area.width + 1) / 2 - (job.isFitted ? 0 : job.x);
            area.top = (area.height + 1) / 2 + (job.isFitted ? 0 : job.y);
        } else {
            area.left = job.x - half;
            constexpr int halfHeight = 409; // of a frame, for a resolution of 1
            // The top lies one picture height above the lower edge of the frame. At resolution 2
            // with y = 0, that edge is at -818, and a picture 486 high gets top -332.
            area.top = job.y - halfHeight * job.resolution + area.height;
        }
        // vn_filmFault can't find this, as it doesn't know the size. At resolution 2, x = 1500
        // passes there, but a picture 720 wide would reach from 476 to 1196, beyond 1024.
        if (abs(area.left) > half || abs(area.top) > half ||
            (!job.isCentred && area.left + area.width > half))
            return refuse("The translation parameters are out of range.");

        // Afterwards the planes must have exactly the size of area, because storeColour reads that
        // many bytes. Doubling repeats pixels as blocks; other sizes are filtered.
        return zoom == 1 ||
               vn_pictureScale(picture, area.width, area.height,
                               job.isDoubled && !job.isFitted ? VN_FILTER_BLOCKS : VN_FILTER_MITCHELL,
                               job.isFitted ? 1 : job.blur) ||
               refuse("Not enough memory.");
    }

    void describe() const
    {
        printf("Image recording information:\n"
               "   Name              = %s\n"
               "   Width             = %d\n"
               "   Height            = %d\n"
               "   Start frame       = %d  End = %d  Step = %d\n"
               "   Left upper corner   x: %d  y: %d\n"
               "   # of copies       = %d\n"
               "   Resolution        = %d k\n"
               "   Lut               = %s\n"
               "   Gamma correction  = %3.2f\n"
               "   Transfer mode     = %s\n\n",
               name.c_str(), area.width, area.height, job.first, job.last, job.step, area.left, area.top,
               job.copies, job.resolution,
               !job.tableFile.empty() ? job.tableFile.c_str() : std::to_string(job.table).c_str(),
               double(job.gamma), job.isFast ? "FAST" : "SLOW");
        fflush(stdout);
    }

    // Adds the byte that the recorder expects before the picture.
    void storeColour(const uint8_t *plane, std::vector<uint8_t> *bytes) const
    {
        // For 2048 x 1382 this makes 2830337 bytes, the first of them 0. A missing plane leaves
        // all bytes 0. As there is at least one byte, a stored colour never counts as "not in
        // memory".
        const size_t size = size_t(area.width) * size_t(area.height);
        bytes->assign(size + 1, 0);
        if (plane)
            std::transform(plane, plane + size, bytes->begin() + 1,
                           [&](uint8_t value) { return gamma[value]; });
    }

    // Shows the picture on the screen, reduced if it is larger.
    void show(VN_Picture *picture)
    {
        // The tighter side decides. On a screen of 1280 x 1024, a picture of 2048 x 1382 is
        // reduced by 0.625 to 1280 x 863.
        const float zoom = std::min(float(VN_xmaxscreen + 1) / float(picture->width),
                                    float(VN_ymaxscreen + 1) / float(picture->height));
        // A smaller picture is not enlarged, and a very narrow one keeps at least one pixel. If
        // the scaling fails, the picture is not shown, but the exposure goes on.
        if (zoom >= 1 || vn_pictureScale(picture, std::max(int(float(picture->width) * zoom), 1),
                                         std::max(int(float(picture->height) * zoom), 1), VN_FILTER_AREA))
            screen.show(*picture);
    }

    const vn_FilmJob &job;
    FilmRecorder recorder;
    std::array<uint8_t, 256> gamma;
    std::string name;                            // of the present picture
    FilmRecorder::Area area = {};                // place of the picture on the raster
    std::array<std::vector<uint8_t>, 3> colours; // in the recorder's format; empty: not in memory
    vn_ScreenPicture screen;
};
} // namespace

// The job must have passed vn_filmFault: with a step of 0 and first equal to last, the loop in
// make() would only end by a failure or a stop.
bool vn_filmExpose(const vn_FilmJob &job)
{
    return Exposures(job).make();
}
