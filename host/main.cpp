// The command-line host: loads the render tool and lets it render frames to picture files.

#include <dlfcn.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>

#include "core/database/scene_files.h"
#include "core/system/latin.h"
#include "core/system/process.h"
#include "host/frame.h"
#include "host/job.h"
#include "host/memory.h"
#include "host/messages.h"
#include "host/models.h"
#include "host/panel.h"
#include "host/pictures.h"
#include "host/places.h"
#include "host/project.h"
#include "host/watch.h"
#include "platform/hostkit/tool.h"
#include "sceneapi/foreign.h"

namespace
{

enum Status { DONE, FAILED, MISUSED, INCOMPLETE }; // exit codes, as the help explains them

// The library is never closed, since the code of the returned tool, including its destructor, lies
// in it. The tool is created with a reference to `kit`, so `kit` must outlive it.
std::unique_ptr<DK_Tool> loadTool(DevKit &kit)
{
    const std::string path = findTool();
    void *library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library)
        throw Failure(std::string("The render tool can't be loaded: ") + dlerror() + ".");

    using Create = DK_Tool *(*)(DevKit &);
    const auto create = reinterpret_cast<Create>(dlsym(library, "createTOOLInstance"));
    if (!create)
        throw Failure(path + " is no tool.");

    std::unique_ptr<DK_Tool> tool(create(kit));
    const std::string resources = findResources();
    tool->set("_rsrcPath", resources.c_str());
    setenv("VN_DBDIR", findDatabaseList(resources).c_str(), /*overwrite=*/0);
    tool->init();

    return tool;
}

// Returns the name of the scene.
std::string openScene(DK_Tool &tool, Job &job)
{
    if (!job.project.empty()) {
        const Project chosen = loadProject(tool, job.project);
        // The project's inputs go in front, because connectInputs() lets the last file for a
        // texture count: if the project has wood=a.png and the arguments have wood=b.png, b.png is
        // used.
        job.inputs.insert(job.inputs.begin(), chosen.inputs.begin(), chosen.inputs.end());
        if (const std::string reason = tool.whyUseless("_renderMethod"); !reason.empty())
            throw Failure(reason); // the project was saved where another renderer was available
        return VN_sceneOfFile(findScene(chosen.database, chosen.scene));
    }

    tool.set("_renderMethod", "4"); // RENDER_BUILT_IN
    if (job.database.empty())
        return ""; // the panel asks for the scene

    const std::string file = findScene(job.database, job.scene);
    // canonical() makes the path absolute and throws if it doesn't exist. That is no Failure, so
    // run() prints the collected reasons and main() ends with FAILED.
    tool.set("_dbPath", std::filesystem::canonical(VN_diskPath(job.database)).c_str());
    tool.set("_fullScnName", file.c_str());
    if (!tool.open())
        throw Failure("The scene " + job.scene + " can't be loaded.");

    return VN_sceneOfFile(file);
}

// Explains it by the name of the option that the user gave.
std::string whyOptionIsUseless(const DK_Tool &tool, const std::vector<Job::Setting> &settings,
                               const Job::Setting &useless)
{
    const bool hasSurfaces = tool.whyUseless("_shadow").empty();
    // Switching antialiasing off for lines is no mistake: the empty text makes changeSettings()
    // accept it.
    if (useless.option == "--antialias" && !hasSurfaces)
        return useless.value == "0" ? "" : "--antialias is for surfaces, not for --lines.";
    if (useless.option == "--antialias" && !tool.whyUseless("_antiAliasingActive").empty())
        return "--antialias is for the built-in renderer, not for the external ray tracer.";

    // An option can stand for several settings. If a --set gives one of them another value, a
    // different one may become useless, so the search covers all settings of the option and not
    // just `useless`. Equal values are no conflict.
    for (const Job::Setting &own : settings)
        for (const Job::Setting &other : settings)
            if (own.option == useless.option && other.option == "--set" && own.name == other.name &&
                own.value != other.value)
                return own.option + " and --set " + other.name + "=" + other.value + " exclude each other.";
    return tool.whyUseless(useless.name.c_str());
}

// `settings` is a copy, because it is reordered here. The order within each part stays, so of two
// values for one name the later is still set last: _frameA, _shadow, _frameB becomes _shadow,
// _frameA, _frameB.
void changeSettings(DK_Tool &tool, std::vector<Job::Setting> settings)
{
    // Slow motion lengthens the range of frames, so a chosen range must be set after it.
    std::ranges::stable_partition(settings,
                                  [](const auto &setting) { return !setting.name.starts_with("_frame"); });
    for (const auto &[name, value, option] : settings)
        if (!tool.set(name.c_str(), value.c_str()))
            throw Failure(whyRefused(tool, name, value), WRONG_ARGUMENTS);

    // Checked after all are set, as one setting can make another useful.
    for (const Job::Setting &setting : settings) {
        // An empty reason means that nothing is wrong. A --set keeps the tool's own wording; for
        // other options the reason is put in terms of the option, which can also clear it.
        std::string reason = tool.whyUseless(setting.name.c_str());
        if (!reason.empty() && setting.option != "--set")
            reason = whyOptionIsUseless(tool, settings, setting);
        if (!reason.empty())
            throw Failure(reason, WRONG_ARGUMENTS);
    }
}

// Works in two passes: the first connects a reader for each input, the second checks the files
// once for each texture, so a file that a later input replaced can't cause a failure.
void connectInputs(DK_Tool &tool, const Job::Pairs &inputs, bool rendersFrames, Messages &messages)
{
    std::map<unsigned, std::string> files; // the last file for each texture counts
    for (const auto &[name, file] : inputs) {
        const std::string texture = VN_latinFromUtf8(name);
        if (!tool.set("input", texture.c_str())) {
            std::set<std::string> others;
            for (const std::string &other : tool.inputNames())
                others.insert(VN_utf8FromLatin(other));
            throw Failure("The scene has no texture " + name + "." + listedNames(others));
        }
        unsigned leg = 0;
        // The tool knows its inputs by number, so the name is looked up among the legs. The search
        // relies on set() having accepted the name.
        while (tool.legName(leg) != texture)
            leg++;
        files[leg] = file;
        // The reader keeps its own copy of `file`, as it can be called when `inputs` is gone. The
        // time is cut to a whole frame: 7.5 reads the picture for frame 7.
        tool.connect(leg, [file = file](float time) {
            return readPicture(pictureOfFrame(file, static_cast<int>(time)));
        });
    }

    messages.holdBack();
    int first, last;
    tool.getFrameRange(first, last);
    for (const auto &[leg, file] : files)
        if (rendersFrames) {
            checkPictures(file, first, last, tool.getFrameStep());
            const std::string reason = warningOfMissingFrames(file, first, last);
            if (!reason.empty() && showsTextures(tool))
                messages.tellLack(reason);
        }
    messages.printWaiting();
}

// The folder from a project may only exist on another machine. Then the tool finds another one, so only a folder from
// the arguments must be usable.
void makeDepthsFolder(DK_Tool &tool, const std::vector<Job::Setting> &settings)
{
    if (!tool.whyUseless("_outputFilePath").empty())
        return;
    try {
        makeFolder(settingOf(tool, "_outputFilePath"), "Depths");
    } catch (const Failure &) {
        // `settings` holds only what the arguments gave, so a folder that came from the project
        // isn't found here and the failure is dropped.
        if (std::ranges::any_of(settings,
                                [](const auto &setting) { return setting.name == "_outputFilePath"; }))
            throw;
    }
}

void renderFrames(DK_Tool &tool, PictureFiles pictures, Watch &watch)
{
    int first, last;
    tool.getFrameRange(first, last);
    const int step = tool.getFrameStep();
    if (last < first)
        throw Failure("There are no frames from " + std::to_string(first) + " to " + std::to_string(last) +
                          ".",
                      WRONG_ARGUMENTS);
    // Moves `last` back to the last frame that is really rendered: 1 to 10 in steps of 4 gives 10
    // - 9 % 4 = 9, for frames 1, 5 and 9. Otherwise `frame == last` below would never hold and the
    // final message would name a picture that wasn't made.
    last -= (last - first) % step;
    const DK_IRect2 fullRect = tool.defaultRect(static_cast<float>(first));
    checkSize(fullRect.width(), fullRect.height());
    pictures.checkReplaceable(first, last, step);

    std::string firstDepths, lastDepths;
    watch.beginFrames(first, last, step);
    for (int frame = first; frame <= last; frame += step) {
        DK_Image image = renderFrame(tool, static_cast<float>(frame));
        if (!image.isFilled())
            throw Failure("Frame " + std::to_string(frame) + " could not be rendered.");
        lastDepths = pictures.hasDepths()
                         ? moveDepths(tool, static_cast<float>(frame), pictures.nameOf(frame) + ".Zpic")
                         : tool.depthsFile();
        if (frame == first)
            firstDepths = lastDepths;
        pictures.write(frame, std::move(image), frame == last);
        watch.endFrame();
        // Shortening the range ends the loop after this frame, and the summary then names only
        // what was rendered: stopped at 5 of 1, 5 and 9, it says 1 to 5.
        if (watch.isStopped())
            last = frame;
    }
    pictures.finish();

    watch.beSilent();
    // Made after the loop, as it copies `first` and `last`, and a stop may have changed `last`.
    const auto range = [=](const std::string &from, const std::string &to) {
        return first == last ? from : from + " to " + to;
    };
    const std::string names = range(pictures.nameOf(first) + ".png", pictures.nameOf(last) + ".png"),
                      depths = lastDepths.empty() ? "" : ", depths: " + range(firstDepths, lastDepths);
    printf("Picture%s: %s%s, in %s\n", first == last ? "" : "s", names.c_str(), depths.c_str(),
           watch.timeSpent().c_str());
}

// Returns the exit code.
int run(Job job)
{
    // These are destroyed in reverse order: the tool goes first, while the kit it was given and
    // the handlers of `messages` still exist.
    Watch watch;
    Messages messages;
    DevKit kit;
    std::unique_ptr<DK_Tool> tool;
    try {
        tool = loadTool(kit);
        // Comes after loadTool(), so messages from loading the tool don't count as damage to the
        // scene.
        messages.beginScene(job.rendersFrames || job.opensPanel);
        const std::string scene = openScene(*tool, job);
        messages.forgetReasons();
        // Comes after openScene(), which loads the project's settings, so that those from the
        // arguments replace them.
        changeSettings(*tool, job.settings);
        if (job.rendersFrames)
            makeDepthsFolder(*tool, job.settings);
        if (job.opensPanel) {
            watch.beSilent(); // the windows show messages, also on missing pictures
            messages.beginFrames();
            openPanel(*tool, kit, {job.inputs, messages.troubles(), !job.saveAs.empty()});
        } else {
            connectInputs(*tool, job.inputs, job.rendersFrames, messages);
        }
        // Saved only once the settings and inputs were accepted, but before the frames, so the
        // project is kept even if rendering fails.
        if (!job.saveAs.empty())
            saveProject(*tool, job.inputs, job.saveAs);
        messages.beginFrames();
        if (job.rendersFrames && !job.opensPanel)
            renderFrames(*tool,
                         {prepareOutput(job.output, scene), job.alsoPic,
                          [&watch](int frame) { watch.tellWritten(frame); }},
                         watch);
    } catch (const Failure &failure) {
        throw Failure(messages.explain(failure.what()), failure.hasWrongArguments);
    } catch (...) {
        // Other exceptions, such as those of std::filesystem, carry no sentence to extend, so the
        // reasons are printed before main() prints what().
        messages.printReasons();
        throw;
    }

    if (messages.isSceneWhole())
        return DONE;
    fprintf(stderr, "lumahost: Parts of the scene are missing or damaged: see the messages above.\n");
    return INCOMPLETE;
}

void convert(const Job &job)
{
    Messages messages;
    messages.holdBack();
    VN_standaloneRenderer = 1; // otherwise the system prints its messages itself
    // With no scene named, a model file is imported whatever the target is, and so is a pair that
    // isn't about pictures. Just the remaining pairs reach convertPicture().
    const bool isImport = job.convertScene.empty() && (QLN_isModelFile(job.convertFrom.c_str()) ||
                                                       !isAboutPictures(job.convertFrom, job.convertTo));
    if (isImport || !job.convertScene.empty()) {
        if (isImport)
            importModel(job.convertFrom, job.convertTo);
        else
            exportModels(job);
        return messages.printWaiting();
    }
    try {
        convertPicture(job.convertFrom, job.convertTo);
        messages.printWaiting();
    } catch (const Failure &failure) {
        throw Failure(messages.explain(failure.what()), failure.hasWrongArguments);
    } catch (...) {
        messages.printReasons();
        throw;
    }
}

} // namespace

int main(int count, char **arguments)
{
    keepMemory();
    int status = DONE;
    try {
        const Job job = readArguments(count, arguments);
        if (job.help)
            fputs(helpText, stdout);
        else if (job.converts)
            convert(job);
        else
            status = run(job);
    } catch (const std::exception &failure) {
        const bool lacksMemory = dynamic_cast<const std::bad_alloc *>(&failure);
        fprintf(stderr, "%slumahost: %s\n", Watch::clearingText(),
                lacksMemory ? "That needs more memory than there is." : failure.what());
        const auto *known = dynamic_cast<const Failure *>(&failure);
        status = known && known->hasWrongArguments ? MISUSED : FAILED;
    }

    // The exit handlers of the scene API fail if a scene is still loaded, so they are skipped.
    fflush(nullptr);
    Watch::endBySignal();
    // quick_exit() runs neither atexit handlers nor destructors of static objects and needn't
    // flush the C streams, hence the fflush() before it.
    std::quick_exit(status);
}
