// The command-line host: loads the render tool and has it render frames into pictures.

#include <dlfcn.h>
#include <signal.h>
#include <unistd.h>

#include <chrono>
#include <memory>
#include <set>
#include <vector>

#include "host/job.h"
#include "host/memory.h"
#include "host/pictures.h"
#include "host/places.h"
#include "host/project.h"
#include "platform/hostkit/message.h"
#include "platform/hostkit/tool.h"

namespace
{

// Takes a progress line away, so that something else can stand there.
const char *clearLine()
{
    return isatty(STDOUT_FILENO) ? "\r\033[K" : "";
}

// The tool's messages tell where it looked and what it tried instead. They are the reason when something fails, and
// nobody's business when all goes well.
class Messages
{
  public:
    Messages() { DK_MessageBase::recorder = &shown; }
    ~Messages() { DK_MessageBase::recorder = nullptr; }

    void print() const
    {
        std::set<std::string> told; // they come again with each frame
        for (std::string text : shown) {
            text.erase(text.find_last_not_of('\n') + 1);
            if (told.insert(text).second)
                fprintf(stderr, "%s%s\n", clearLine(), text.c_str());
        }
    }
    void forget() { shown.clear(); }

  private:
    std::vector<std::string> shown;
};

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
    setenv("VN_DBDIR", resources.c_str(), 0);
    tool->init();

    return tool;
}

// Answers the scene's name.
std::string openScene(DK_Tool &tool, const Job &job)
{
    if (!job.project.empty()) {
        const ProjectScene chosen = loadProject(tool, job.project);
        return sceneName(findScene(chosen.database, chosen.scene));
    }

    const std::string file = findScene(job.database, job.scene);
    tool.set("_dbPath", job.database.c_str());
    tool.set("_fullScnName", file.c_str());
    if (!tool.open())
        throw Failure("The scene " + job.scene + " can't be loaded.");
    tool.set("_renderMethod", "4");

    return sceneName(file);
}

void connectInputs(DK_Tool &tool, const Job::Pairs &inputs)
{
    for (const auto &[name, file] : inputs) {
        if (!tool.set("input", name.c_str()))
            throw Failure("The scene has no texture " + name + ".");
        unsigned leg = 0;
        while (tool.legName(leg) != name)
            leg++;
        readPicture(file); // tells at once when it can't

        tool.connect(leg, [file = file](float) { return readPicture(file); });
    }
}

std::string inWords(double seconds)
{
    const int whole = static_cast<int>(seconds + 0.5);
    if (whole < 60)
        return std::to_string(whole) + " s";
    if (whole < 3600)
        return std::to_string(whole / 60) + " min " + std::to_string(whole % 60) + " s";
    return std::to_string(whole / 3600) + " h " + std::to_string(whole / 60 % 60) + " min";
}

volatile sig_atomic_t interrupted = 0;

// The first interrupt lets the frame end and its files be removed, the second is the usual one.
void stopBetweenFrames()
{
    struct sigaction stop = {};
    stop.sa_handler = [](int) { interrupted = 1; };
    stop.sa_flags = static_cast<int>(SA_RESETHAND | SA_RESTART);
    for (const int signal : {SIGINT, SIGTERM, SIGHUP, SIGPIPE})
        sigaction(signal, &stop, nullptr);
}

void renderFrames(DK_Tool &tool, const Job &job, const std::string &output, Messages &messages)
{
    using Clock = std::chrono::steady_clock;

    int first, last;
    tool.getFrameRange(first, last);
    if (job.frames)
        std::tie(first, last) = *job.frames;
    if (last < first)
        return;

    stopBetweenFrames();
    const Clock::time_point start = Clock::now();
    const auto spent = [=] { return std::chrono::duration<double>(Clock::now() - start).count(); };
    const bool terminal = isatty(STDOUT_FILENO);
    PictureFiles pictures(output, job.alsoPic);
    for (int frame = first; frame <= last; frame++) {
        const float time = static_cast<float>(frame);
        DK_IRect2 rect = tool.defaultRect(time);
        DK_Image image(rect);
        if (tool.render(time, image, rect) == 0 || !image.isFilled())
            throw Failure("Frame " + std::to_string(frame) + " could not be rendered.");
        messages.forget();
        pictures.write(frame, std::move(image));

        const int done = frame - first + 1, all = last - first + 1;
        const std::string left = inWords(spent() / done * (all - done));
        printf("%sframe %d: %d of %d done, %s left%s", clearLine(), frame, done, all, left.c_str(),
               terminal ? "" : "\n");
        fflush(stdout);
        if (interrupted && frame < last) {
            pictures.finish();
            throw Failure("Interrupted after frame " + std::to_string(frame) + ".");
        }
    }

    pictures.finish();
    const std::string name = pictures.nameOf(first) + ".png";
    if (first == last)
        printf("%sPicture: %s, in %s\n", clearLine(), name.c_str(), inWords(spent()).c_str());
    else
        printf("%sPictures: %s to %s.png, in %s\n", clearLine(), name.c_str(),
               pictures.nameOf(last).c_str(), inWords(spent()).c_str());
}

void run(const Job &job)
{
    Messages messages;
    DevKit kit;
    std::unique_ptr<DK_Tool> tool;
    try {
        tool = loadTool(kit);
        const std::string scene = openScene(*tool, job);
        for (const auto &[name, value] : job.settings)
            if (!tool->set(name.c_str(), value.c_str()))
                throw Failure("The tool has no setting " + name + " that can be " + value + ".", true);
        connectInputs(*tool, job.inputs);

        const std::string output = prepareOutput(job.output, scene);
        renderFrames(*tool, job, output, messages);
        if (!job.saveAs.empty())
            saveProject(*tool, job.saveAs);
    } catch (...) {
        messages.print();
        throw;
    }
}

} // namespace

int main(int count, char **arguments)
{
    keepMemory();
    int status = 0;
    try {
        const Job job = readArguments(count, arguments);
        if (job.help)
            fputs(helpText, stdout);
        else
            run(job);
    } catch (const Failure &failure) {
        fprintf(stderr, "%slumahost: %s\n", clearLine(), failure.what());
        status = failure.usage ? 2 : 1;
    } catch (const std::exception &failure) {
        fprintf(stderr, "%slumahost: %s\n", clearLine(), failure.what());
        status = 1;
    }

    // The tool registers an exit handler that would put another status in the place of ours.
    fflush(nullptr);
    std::quick_exit(status);
}
