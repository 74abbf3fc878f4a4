// Converts picture files from and to foreign formats: any number at a time, with the options of the format

#include <stdint.h>
#include <stdio.h>

#include <algorithm>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/picture/foreign_picture.h"
#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/progress.h"
#include "core/system/replace_files.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/export_targa_picture.h"
#include "dialogs/export_tiff_picture.h"
#include "dialogs/export_vertigo_picture.h"
#include "dialogs/import_alias_picture.h"
#include "dialogs/import_picture.h"
#include "dialogs/import_raw_picture.h"
#include "dialogs/import_rgb_picture.h"
#include "dialogs/import_tiff_picture.h"
#include "dialogs/import_vertigo_picture.h"
#include "dialogs/import_wavefront_picture.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/file_lists.h"
#include "platform/gl/gl.h"

namespace
{
// A file that is being converted
struct Job {
    // For TIFF export, comment holds the text that is appended to the file name. For imports it
    // goes into the picture file that is written.
    std::string from, to, comment;
    // Holds three states, so a format can have at most three toggles: askOptions() stores one per
    // entry of the format's table without checking the index.
    int toggles[3] = {}; // of the format's dialog, in the order of `toggles`
    // For formats without a stored size, width and height are already filled in when the reader
    // gets the picture.
    VN_Picture picture = {};
};

struct Toggle {
    // The start state is set each time the dialog opens, so an earlier choice isn't remembered
    // here.
    int item, start;
};

struct Format {
    const char *word, *suffix; // name of the format, and the suffix of files to choose
    int dialog;                // with the options; 0: none
    int comment = 0;
    std::span<const Toggle> toggles = {};
    bool hasSize = false;          // the file doesn't store the size, so the user types it
    const char *failure = nullptr; // message with the name; null: the converter reports
    // Imports read job->from into job->picture here, and exports write job->picture to job->to. It
    // returns true on success.
    bool (*convert)(Job *job) = nullptr;
    std::string (*name)(const Job &job) = nullptr;      // name of the new file; null: like the old one
    const char *written = nullptr;                      // suffixes of exports, as in VN_ForeignPicture
    bool (*accepts)(const std::string &path) = nullptr; // null: all files. Tells the user why not
};
} // namespace

// Puts the name in place of the first "%s" by plain text replacement, so a percent sign in a file
// name isn't taken for a format. A text without "%s" is shown as it is.
static void report(const char *text, const std::string &name, int severity)
{
    std::string told = text;
    if (const size_t position = told.find("%s"); position != std::string::npos)
        told.replace(position, 2, name);
    VN_statusDisplayMessage(told.c_str(), severity);
}

// ---- Options for all files

// TIFF files can only be packed if the channels are stored separately.
static void keepTiffPossible(__VN_Dialog *dialog, int item)
{
    using enum dialogs::export_tiff_picture::Item;
    // The two items act like radio buttons. This runs after the click has flipped INTERLEAVED, and
    // overrides that: a second click on INTERLEAVED leaves it on instead of turning both off.
    if (item == INTERLEAVED || item == SEPARATE) {
        VN_setStateItem(dialog, INTERLEAVED, item == INTERLEAVED);
        VN_setStateItem(dialog, SEPARATE, item == SEPARATE);
    }
    // Checked after every click, so a click on PACKED while INTERLEAVED is on is undone at once.
    if (vn_itemIsOn(dialog, INTERLEAVED))
        VN_setStateItem(dialog, PACKED, /*state=*/0);
}

// Returns false if the user cancels.
static bool askOptions(const Format &format, Job *job)
{
    // Without a dialog the job keeps its defaults: all toggles 0 and no comment.
    if (!format.dialog)
        return true;
    // The first function sets the start states, the second handles a chosen item, and the third
    // copies the choices into the job.
    return vn_runDialog(
        format.dialog,
        [&](__VN_Dialog *dialog) {
            for (const Toggle &toggle : format.toggles)
                VN_setStateItem(dialog, toggle.item, toggle.start);
            // Acts as if SEPARATE had been clicked, because that item isn't in the toggle table
            // and would otherwise get no start state.
            if (format.dialog == dialogs::export_tiff_picture::DIALOG)
                keepTiffPossible(dialog, dialogs::export_tiff_picture::SEPARATE);
        },
        [&](__VN_Dialog *dialog, int item) {
            // Items that aren't in the table aren't flipped here.
            for (const Toggle &toggle : format.toggles)
                if (toggle.item == item)
                    vn_flipItem(dialog, item);
            if (format.dialog == dialogs::export_tiff_picture::DIALOG)
                keepTiffPossible(dialog, item);
        },
        [&](__VN_Dialog *dialog) {
            // The index in the table is the index in Job::toggles. Reordering a format's table
            // therefore changes what its converter and name function read.
            for (size_t i = 0; i < format.toggles.size(); ++i)
                job->toggles[i] = vn_itemIsOn(dialog, format.toggles[i].item);
            if (format.comment)
                job->comment = vn_typedText(dialog, format.comment);
            if (format.hasSize) {
                using enum dialogs::import_raw_picture::Item; // import_rgb_picture has the same items
                // Sizes that don't fit become 0, which hasSize() refuses afterwards. For example,
                // 40000 gives 0 rather than wrapping to -25536, and -5 gives 0, too.
                const auto typed = [dialog](int item) {
                    const int size = VN_getTexedLong(dialog, item);
                    return int16_t(size <= INT16_MAX ? std::max(size, 0) : 0);
                };
                job->picture.width = typed(WIDTH);
                job->picture.height = typed(HEIGHT);
            }
        });
}

// Checks the shared options once, before any file is converted.
static bool hasSize(const Job &job)
{
    if (job.picture.width > 0 && job.picture.height > 0)
        return true;
    // The numbers shown are those after typed() has limited them, so a width of 40000 appears as
    // 0.
    vn_printMessage(VN_SEVERITY_ERROR, "Width = %d\tHeight = %d", job.picture.width, job.picture.height);
    return false;
}

// ---- Converting files

static constexpr const char *rawPlanes = "r"; // files for the other channels are written, too

// Asks for files, and leaves out those whose result would replace a file that the user wants to keep.
static std::vector<Job> askForJobs(const Format &format, const std::string &title, const char *suffix)
{
    std::vector<Job> jobs;
    // The list can be null, which the loop checks for; the jobs then stay empty.
    VN_Textlist *files = VN_dialogFileNameGet(suffix, /*startName=*/nullptr, /*multiple=*/1);
    for (int i = 0; files && i < files->count; ++i) {
        Job job;
        job.from = job.to = files->entries[i].text;
        // A file that isn't accepted is left out, and the others go on. The accepting function has
        // already told the user why.
        if (!format.accepts || format.accepts(job.from))
            jobs.push_back(job);
    }
    VN_textListDispose(&files);
    // Returns before the options dialog, which would have nothing to apply to.
    if (jobs.empty())
        return {};

    // One set of options is asked for and then copied to all jobs.
    Job options;
    // Names a single file but counts several, as in "Targa -to-> Lumacast of 3 pictures".
    report((title + " of %s").c_str(),
           jobs.size() == 1 ? VN_shortName(jobs[0].from.c_str()) : std::to_string(jobs.size()) + " pictures",
           VN_SEVERITY_STATUS);
    if (!askOptions(format, &options) || (format.hasSize && !hasSize(options)))
        return {};
    for (Job &job : jobs) {
        // The path has to move into the options first, since the next assignment overwrites the
        // whole job.
        options.from = options.to = job.from;
        job = options;
        // Must come after the options are copied, because the name can depend on a toggle or on
        // the typed text.
        if (format.name)
            job.to = format.name(job);
    }

    // written[i] lists the files that jobs[i] will produce, so both vectors must keep the same
    // order.
    std::vector<vn_NewFiles> written;
    for (const Job &job : jobs) {
        // Without suffixes of its own the format is an import, whose result is a ".pic" file.
        written.push_back({vn_foreignPath(job.to, format.written ? format.written : "pic")});
        // Compares the pointers, not the texts, so a format has to pass the constant rawPlanes
        // itself to be recognized. One job then stands for four files, for example "walk.r",
        // "walk.g", "walk.b" and "walk.a".
        if (format.written == rawPlanes)
            written.back() = {job.to + ".r", job.to + ".g", job.to + ".b", job.to + ".a"};
    }
    // A refusal here drops all jobs, whereas an entry that comes back empty drops just its own
    // job.
    if (!vn_askToReplace(&written))
        return {};
    // Goes from the back, so that erasing a job doesn't shift those that are still to be compared
    // with written[i].
    for (size_t i = jobs.size(); i-- > 0;)
        if (written[i].empty())
            jobs.erase(jobs.begin() + ptrdiff_t(i));
    return jobs;
}

// The loop shared by imports and exports: it gets the jobs, passes them one by one to `convert`
// and counts the results. A failed file doesn't stop the following ones.
static void convertAll(const Format &format, const std::string &title, const char *suffix,
                       const std::function<bool(Job *job)> &convert)
{
    VN_statusDisplayMessage(title.c_str(), VN_SEVERITY_STATUS);
    int nbDone = 0, nbFailed = 0;
    bool isEnded = false; // finished files are kept
    for (Job &job : askForJobs(format, title, suffix)) {
        // Escape is looked at between files, and not before the first one, which is always tried.
        // If it is pressed during the last file, no job is left to skip and the normal summary
        // appears.
        isEnded = nbDone + nbFailed > 0 && vn_wasPressed(gl::ESCKEY);
        if (isEnded)
            break;
        vn_statusWork((title + " of " + VN_shortName(job.from.c_str()) + "... Escape ends it.").c_str());
        ++(convert(&job) ? nbDone : nbFailed);
    }
    // With 3 files of which 1 failed, there is no summary. After Escape there is one in any case,
    // and it counts the successful files alone.
    if (isEnded || (nbDone && !nbFailed)) // otherwise the last error stays visible
        vn_printMessage(VN_SEVERITY_STATUS,
                        isEnded ? "Ended after %d conversion(s)." : "Done %d conversion(s).", nbDone);
}

// Reads each foreign file into memory and writes it as a picture file with the typed comment.
static void import(const Format &format)
{
    convertAll(format, std::string(format.word) + " -to-> Lumacast", format.suffix, [&](Job *job) {
        if (!format.convert(job)) {
            // A null message means that nothing is added here to what the converter or its reader
            // has reported.
            if (format.failure)
                report(format.failure, job->from, VN_SEVERITY_ERROR);
            return false;
        }
        // The result is kept in a variable because the picture has to be disposed of whether or
        // not writing worked.
        const int isWritten = VN_pictureWrite(job->to.c_str(), &job->picture, job->comment.c_str());
        VN_pictureDispose(&job->picture);
        return isWritten != 0;
    });
}

// The reverse of import(): reads the picture file first, then lets the format write it to job->to.
static void exportTo(const Format &format)
{
    convertAll(format, std::string("Lumacast -to-> ") + format.word, ".pic", [&](Job *job) {
        // The format's failure message isn't used here, as it is about the foreign file and not
        // about the picture that couldn't be read.
        if (!VN_pictureRead(job->from.c_str(), &job->picture))
            return false;
        const bool written = format.convert(job);
        if (!written && format.failure)
            report(format.failure, job->to, VN_SEVERITY_ERROR);
        // Reached after success and failure alike, so that a long list of files doesn't accumulate
        // pictures in memory.
        VN_pictureDispose(&job->picture);
        return written;
    });
}

// ---- File names

static std::string withPrefix(const std::string &path, char prefix)
{
    // The prefix goes before the file name, not before the path: "shots/walk" with 'S' becomes
    // "shots/Swalk".
    const size_t name = path.rfind('/') + 1; // 0 if there is no slash, as npos + 1 = 0
    return path.substr(0, name) + prefix + path.substr(name);
}

static void tellName(const char *program, const std::string &path)
{
    vn_printMessage(VN_SEVERITY_MESSAGE, "%s filename is %s", program, VN_shortName(path.c_str()));
}

static std::string withoutSuffix(const std::string &path)
{
    // A dot before the last slash belongs to a directory, so "shots.old/walk" stays unchanged,
    // while "shots/walk.tif" becomes "shots/walk".
    const size_t dot = path.rfind('.'), name = path.rfind('/') + 1;
    return dot == std::string::npos || dot < name ? path : path.substr(0, dot);
}

// ---- Import formats

template <int (*Read)(const char *name, VN_Picture *picture)>
static bool read(Job *job)
{
    // Turns a reader that returns 1 for success into a function of the type that Format::convert
    // needs. Readers with more parameters need a function of their own, like those below.
    return Read(job->from.c_str(), &job->picture) == 1;
}

static bool readTarga(Job *job)
{
    return VN_pictureReadTarga(job->from.c_str(), &job->picture, /*describe=*/0, /*opaque=*/0, /*ratio=*/1) ==
           1;
}

// Length in bytes of a MacBinary header. The TIFF reader and writer get it if MAC_BINARY is on,
// and 0 otherwise.
constexpr int macBinarySize = 128;

// For TIFF and Wavefront, whose file choice isn't tied to one suffix: "walk.tiff" gives "walk".
static std::string nameWithoutSuffix(const Job &job)
{
    return withoutSuffix(job.from);
}

static bool readTiff(Job *job)
{
    // This reader is checked for -1 as failure, not for 1 as success like the others.
    return VN_pictureReadTiff(job->from.c_str(), &job->picture, job->toggles[0] ? macBinarySize : 0) != -1;
}

// The format's files have the same suffix as the system's own, so a prefix can tell them apart.
template <char prefix>
static std::string nameWithPrefix(const Job &job)
{
    // Reads the first toggle, so PREFIX_NAME must stay first in the tables of the formats that use
    // this.
    return job.toggles[0] ? withPrefix(job.from, prefix) : job.from;
}

static bool readVertigo(Job *job)
{
    // The name is announced before reading, so the message appears even if the file then can't be
    // read.
    if (job->toggles[0])
        tellName("Lumacast", job->to);
    return VN_pictureReadVertigo(job->from.c_str(), &job->picture, job->toggles[1]) == 1;
}

// The result 0 stands for any other suffix. The comparison is case-sensitive, so "walk.RLA" isn't
// recognized.
static int wavefrontLayout(const std::string &path)
{
    return path.ends_with(".rla") ? VN_WAVEFRONT_RLA : path.ends_with(".rlb") ? VN_WAVEFRONT_RLB : 0;
}

static bool isWavefront(const std::string &path)
{
    if (!wavefrontLayout(path))
        report("%s is not a valid Wavefront file", path, VN_SEVERITY_ERROR);
    return wavefrontLayout(path) != 0;
}

static bool readWavefront(Job *job)
{
    const int layout = wavefrontLayout(job->from);
    // The reader gets job->to, which is the name without its suffix, and the layout makes up for
    // the missing suffix. The toggle is inverted: WHOLE_PICTURE on passes 0.
    if (VN_pictureReadWavefront(job->to.c_str(), &job->picture, !job->toggles[0], layout) == 1)
        return true;
    // Reported here with the full name from job->from; the format has no failure message, so
    // import() doesn't report it twice.
    report("Cannot open the input file %s!", job->from, VN_SEVERITY_ERROR);
    return false;
}

void vn_dialogPictureImportAlias()
{
    using enum dialogs::import_alias_picture::Item;
    import({"Alias",
            ".als",
            DIALOG,
            COMMENT,
            {},
            false,
            "Cannot read Alias file %s\n",
            read<VN_pictureReadAlias>});
}
void vn_dialogPictureImportArtisan()
{
    using enum dialogs::import_picture::Item;
    import({"Artisan", ".art", DIALOG, COMMENT, {}, false, nullptr, read<VN_pictureReadArtisan>});
}
void vn_dialogPictureImportAurora()
{
    using enum dialogs::import_picture::Item;
    import({"Aurora",
            ".sim",
            DIALOG,
            COMMENT,
            {},
            false,
            "Cannot open Aurora file: %s\n",
            read<VN_pictureReadAurora>});
}
void vn_dialogPictureImportEverest()
{
    using enum dialogs::import_picture::Item;
    import({"Everest",
            ".ima",
            DIALOG,
            COMMENT,
            {},
            false,
            "Cannot read Everest picture %s\n",
            read<VN_pictureReadEverest>});
}
// As the size isn't stored in the file, askOptions() puts the typed one into the picture that the
// reader receives.
void vn_dialogPictureImportRaw()
{
    using enum dialogs::import_raw_picture::Item;
    import({"Raw",
            ".r",
            DIALOG,
            COMMENT,
            {},
            true,
            "Cannot read raw picture file: %s\n",
            read<VN_pictureReadRaw>});
}
// `alpha` selects the suffix, the message and the reader together.
void vn_dialogPictureImportRgb(int alpha)
{
    using enum dialogs::import_rgb_picture::Item;
    // The reader only checks that this isn't null, and replaces it.
    static uint8_t wanted;
    // Needs no capture because `wanted` is static, so it can become a plain function pointer. The
    // unary plus below forces that conversion, which gives both branches of the choice the same
    // type.
    const auto withAlpha = [](Job *job) {
        job->picture.alpha = &wanted;
        return read<VN_pictureReadRgb>(job);
    };
    import({"RGB",
            alpha ? ".rgba" : ".rgb",
            DIALOG,
            COMMENT,
            {},
            true,
            alpha ? "Cannot find %s.rgba\n" : "Cannot find %s.rgb\n",
            alpha ? +withAlpha : read<VN_pictureReadRgb>});
}
void vn_dialogPictureImportSgi()
{
    using enum dialogs::import_picture::Item;
    import(
        {"SGI", ".sgi", DIALOG, COMMENT, {}, false, "Cannot open SGI file: %s\n", read<VN_pictureReadSgi>});
}
void vn_dialogPictureImportTarga()
{
    using enum dialogs::import_picture::Item;
    import({"Targa", ".tga", DIALOG, COMMENT, {}, false, "Cannot read tga picture: %s\n", readTarga});
}
void vn_dialogPictureImportTiff()
{
    using enum dialogs::import_tiff_picture::Item;
    static constexpr Toggle toggles[] = {{MAC_BINARY, 0}};
    import({"Tiff", nullptr, DIALOG, COMMENT, toggles, false, "Cannot read TIFF picture: %s\n", readTiff,
            nameWithoutSuffix});
}
void vn_dialogPictureImportVertigo()
{
    using enum dialogs::import_vertigo_picture::Item;
    // Static because Format merely refers to the table through a span. nameWithPrefix() and
    // readVertigo() use PREFIX_NAME as toggles[0], and WINDOW_ONLY is toggles[1].
    static constexpr Toggle toggles[] = {{PREFIX_NAME, 1}, {WINDOW_ONLY, 0}};
    import({"Vertigo", ".pic", DIALOG, COMMENT, toggles, false, "Cannot read Vertigo file: %s\n", readVertigo,
            nameWithPrefix<'S'>});
}
void vn_dialogPictureImportWavefront()
{
    using enum dialogs::import_wavefront_picture::Item;
    // On at the start, so the whole picture is read unless the user turns it off.
    static constexpr Toggle toggles[] = {{WHOLE_PICTURE, 1}};
    import({"Wavefront", "", DIALOG, COMMENT, toggles, false, nullptr, readWavefront, nameWithoutSuffix,
            nullptr, isWavefront});
}
void vn_dialogPictureImportYuv()
{
    using enum dialogs::import_picture::Item;
    import({"YUV", ".yuv", DIALOG, COMMENT, {}, false, "Cannot open YUV file %s\n", read<VN_pictureReadYuv>});
}

// ---- Export formats

template <int (*Write)(const char *name, VN_Picture *picture)>
static bool write(Job *job)
{
    // The counterpart of read() for writers that return 1 for success.
    return Write(job->to.c_str(), &job->picture) == 1;
}

// Fills in what most exports share: ".pic" files to choose from, no text field and no typed size.
// TIFF export has a text field, so it builds its Format itself.
static void exportTo(const char *word, const char *suffixes, const char *failure, bool (*convert)(Job *job),
                     int dialog = 0, std::span<const Toggle> toggles = {},
                     std::string (*name)(const Job &job) = nullptr)
{
    exportTo({word, ".pic", dialog, 0, toggles, false, failure, convert, name, suffixes});
}

void vn_dialogPictureExportAlias()
{
    exportTo("Alias", "als", /*failure=*/nullptr, write<VN_pictureWriteAlias>);
}
void vn_dialogPictureExportArtisan()
{
    exportTo("Artisan", "art", /*failure=*/nullptr, write<VN_pictureWriteArtisan>);
}
void vn_dialogPictureExportAurora()
{
    exportTo("Aurora", "sim", "Cannot open Aurora file: %s\n", write<VN_pictureWriteAurora>);
}
void vn_dialogPictureExportEverest()
{
    exportTo("Everest", "ima", "Cannot write Everest file: %s\n", write<VN_pictureWriteEverest>);
}
void vn_dialogPictureExportRaw()
{
    // Passes the constant itself, since askForJobs() recognizes the four files by its address.
    exportTo("Raw", rawPlanes, "Cannot write to raw picture file: %s\n", write<VN_pictureWriteRaw>);
}
void vn_dialogPictureExportRgb(int alpha)
{
    // The writer takes a third argument and so doesn't fit write(); these two functions fix its
    // value.
    const auto withAlpha = [](Job *job) {
        return VN_pictureWriteRgb(job->to.c_str(), &job->picture, /*withAlpha=*/1) == 1;
    };
    const auto withoutAlpha = [](Job *job) {
        return VN_pictureWriteRgb(job->to.c_str(), &job->picture, /*withAlpha=*/0) == 1;
    };
    exportTo("RGB", alpha ? "rgba" : "rgb", "Cannot write RGB file: %s\n",
             alpha ? +withAlpha : +withoutAlpha);
}
void vn_dialogPictureExportSgi()
{
    exportTo("SGI", "sgi rgb", "Cannot open SGI picture file: %s\n", write<VN_pictureWriteSgi>);
}
void vn_dialogPictureExportTarga()
{
    using enum dialogs::export_targa_picture::Item;
    static constexpr Toggle toggles[] = {{UNCOMPRESSED, 0}};
    exportTo(
        "Targa", "tga", "Cannot write tga file: %s\n",
        [](Job *job) { return VN_pictureWriteTarga(job->to.c_str(), &job->picture, job->toggles[0]) == 1; },
        DIALOG, toggles);
}
void vn_dialogPictureExportTiff()
{
    using enum dialogs::export_tiff_picture::Item;
    // SEPARATE is missing because keepTiffPossible() keeps it opposite to INTERLEAVED. The order
    // matters to the writer call below, which uses the indexes 0 to 2.
    static constexpr Toggle toggles[] = {{MAC_BINARY, 0}, {INTERLEAVED, 0}, {PACKED, 0}};
    // NAME_SUFFIX takes the place of the comment field, so the typed text arrives in job->comment:
    // "walk" and "_new" give "walk_new".
    exportTo({"Tiff", ".pic", DIALOG, NAME_SUFFIX, toggles, false, "Cannot write TIFF file: %s\n",
              [](Job *job) {
                  // The last argument is inverted: it is 1 if PACKED is off.
                  return VN_pictureWriteTiff(
                             job->to.c_str(), &job->picture, job->toggles[0] ? macBinarySize : 0,
                             job->toggles[1] ? VN_TIFF_INTERLEAVED : VN_TIFF_PLANE_AFTER_PLANE,
                             !job->toggles[2]) == 1;
              },
              [](const Job &job) { return job.from + job.comment; }, // appends the typed text
              "tif tiff"});
}
void vn_dialogPictureExportVertigo()
{
    using enum dialogs::export_vertigo_picture::Item;
    // The new name gets the prefix 'V' by default, so "walk" is exported as "Vwalk".
    static constexpr Toggle toggles[] = {{PREFIX_NAME, 1}};
    exportTo(
        "Vertigo", "pic vertigo", "Cannot write vertigo file: %s\n",
        [](Job *job) {
            if (job->toggles[0])
                tellName("Vertigo", job->to);
            return write<VN_pictureWriteVertigo>(job);
        },
        DIALOG, toggles, nameWithPrefix<'V'>);
}
void vn_dialogPictureExportWavefront()
{
    // Exports use the RLA layout, although imports also accept RLB.
    exportTo("Wavefront", "rla", "Cannot open rla file: %s", [](Job *job) {
        return VN_pictureWriteWavefront(job->to.c_str(), &job->picture, /*crop=*/0, VN_WAVEFRONT_RLA) == 1;
    });
}
void vn_dialogPictureExportYuv()
{
    exportTo("YUV", "yuv", "Cannot open yuv picture file: %s\n", [](Job *job) {
        return VN_pictureWriteYuv(job->to.c_str(), &job->picture, /*alphaKey=*/0) == 1;
    });
}
