// Runs the external ray tracer. The scene is translated on a thread of its own, or in batch on the caller's. Two more
// threads read the tracer's messages and rectangles. Meanwhile the caller checks whether a thread has ended or the user
// wants to stop. When a run ends, for whatever reason, the tracer and all threads are stopped.

#include <errno.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <iterator>
#include <memory>
#include <new>
#include <optional>
#include <sstream>
#include <string>
#include <system_error>
#include <utility>
#include <vector>

#include "core/matter/render/messages.h"
#include "core/matter/scene_text.h"
#include "core/mrTrans/tracer_run.h"
#include "core/mrTrans/tracer_run/pipe.h"
#include "core/mrTrans/tracer_run/run_lock.h"
#include "core/mrTrans/tracer_run/text_limit.h"
#include "core/mrTrans/tracer_run/tile_window.h"
#include "core/render/sampling/picture_effects.h"
#include "core/system/child_process.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/user.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace
{

class TracerProcess
{
  public:
    explicit TracerProcess(VN_renderExecuteParms *parameters) : parms(parameters) {}
    ~TracerProcess();
    TracerProcess(const TracerProcess &) = delete;

    bool run(); // false: the tracer couldn't start, pictures are missing, or a batch run ended early

  private:
    bool startTracer();
    void relayMessages();
    void showMessage(const std::string &line);

    VN_TracerStatus translate();
    VN_TracerStatus translateWatched();
    bool mustStop();
    void tellUserToWait();
    int waitForTracer();
    void readToEnd();
    bool arePicturesThere() const;

    VN_renderExecuteParms *parms;
    Pipe messages, tiles;
    std::string commandLine;
    ChildProcess tracer;
    std::optional<vn_TileWindow> window;
    std::future<void> relay;
    std::shared_future<VN_TracerStatus> display;
    std::atomic<int32_t> stopReading = 0;
    // The time of the last message. It is set to the end of time once the user was told to wait
    std::atomic<Clock::time_point> lastMessage = Clock::now();
    bool isStopped = false;                              // ended early, by the user or because of an error
};

} // namespace

// ---- The tracer

bool TracerProcess::startTracer()
{
    std::vector<std::string> words;
    if (!vn_mrTracerWords(parms->tracerSetting, &words)) {
        VN_displayStatusError(words.empty() ? "Invalid 'VN_MI_TRACER'\n"
                                            : "'VN_MI_TRACER' is not a valid executable\n");
        return false;
    }

    Pipe scene;
    if (!scene.make() || !messages.make() || (parms->tileWindow && !tiles.make())) {
        vn_printMessage(VN_SEVERITY_ERROR, "Can't create pipes for the ray tracer: %s", strerror(errno));
        return false;
    }
    std::vector<ChildProcess::PassedDescriptor> descriptors = {
        {scene.readEnd, 0}, {messages.writeEnd, 1}, {messages.writeEnd, 2}};
    if (parms->tileWindow) {
        words.insert(words.end(), {"-imgpipe", std::to_string(tiles.writeEnd)});
        descriptors.push_back({tiles.writeEnd, tiles.writeEnd});
    }
    if (std::find(words.begin(), words.end(), "-core") == words.end())
        words.insert(words.end(), {"-core", "on"});
    vn_mrAddShaderWords(&words);

    std::vector<const char *> arguments;
    for (const std::string &word : words) {
        arguments.push_back(word.c_str());
        commandLine += (commandLine.empty() ? "" : " ") + word;
    }
    arguments.push_back(nullptr);
    if (!tracer.start(arguments.data(), descriptors)) {
        vn_printMessage(VN_SEVERITY_ERROR, "Cannot run executable [%s]: %s", arguments[0], strerror(errno));
        return false;
    }

    parms->commandLine = commandLine.data();
    parms->tracer = parms->batch ? &tracer : nullptr;
    parms->sceneOutput = scene.releaseWriteEnd();
    messages.closeWriteEnd(); // only this process's copy: the pipe ends with the tracer
    tiles.closeWriteEnd();
    relay = std::async(std::launch::async, [this] { relayMessages(); });
    if (parms->tileWindow) {
        window.emplace(parms);
        display = std::async(std::launch::async, [this] {
            PipeReader reader(tiles.readEnd, stopReading);
            return window->show(&reader);
        });
    }
    return true;
}

void TracerProcess::showMessage(const std::string &line)
{
    const vn_RunLock lock(parms);
    VN_displayStatusMessage(line.c_str());
    lastMessage = Clock::now();
}

void TracerProcess::relayMessages()
{
    constexpr size_t maxLength = 4096; // a program may write a line without an end
    PipeReader reader(messages.readEnd, stopReading);
    vn_TracerTextLimit limit;
    std::string line;
    char text[1024];
    while (const size_t length = reader.readSome(text, sizeof text)) {
        const size_t passed = limit.count(length);
        line.append(text, passed);
        for (size_t end; (end = line.find('\n')) != line.npos || line.size() > maxLength;) {
            showMessage(line.substr(0, std::min(end, maxLength)));
            line.erase(0, end == line.npos ? maxLength : end + 1);
        }
        if (passed > 0 && limit.isReached()) {
            const vn_RunLock lock(parms);
            vn_TracerTextLimit::tell();
        }
    }
    if (!line.empty())
        showMessage(line);
}

// ---- The run

VN_TracerStatus TracerProcess::translate()
{
    VN_threadStorageInit(&parms->procData);
    VN_TracerStatus status = VN_TRACER_DONE;
    try {
        sequence_mental(parms);
    } catch (const vn_TranslationEnd &end) {
        status = VN_TracerStatus(end.status);
    } catch (const std::bad_alloc &) {
        VN_displayStatusError("There is no memory left to translate the scene");
        status = VN_TRACER_NO_MEMORY;
    }
    VN_pipeioDestroy(&parms->sceneOutput); // ends the tracer's input
    return status;
}

// Whether the user wants to stop, or the window can't show the rectangles any more, so that their pipe isn't read
bool TracerProcess::mustStop()
{
    if (parms->batch)
        return false;

    const vn_RunLock lock(parms);
    const bool isLost = display.valid() && display.wait_for(0s) == std::future_status::ready &&
                        display.get() == VN_TRACER_LOST;
    isStopped = isStopped || isLost || VN_abortion();
    return isStopped;
}

VN_TracerStatus TracerProcess::translateWatched()
{
    std::future<VN_TracerStatus> translation = std::async(std::launch::async, [this] { return translate(); });
    while (translation.wait_for(50ms) != std::future_status::ready)
        if (mustStop()) {
            parms->stop = 1;
            tracer.stop(); // the translation may be waiting for the tracer to read
            break;
        }
    return translation.get();
}

// Tells the user to wait if the tracer works without a message. Its last message stays visible for two seconds.
void TracerProcess::tellUserToWait()
{
    if (parms->batch || Clock::now() - lastMessage.load() < 2s)
        return;
    lastMessage = Clock::time_point::max();
    const vn_RunLock lock(parms);
    vn_statusWork("Waiting for the ray tracer... Escape ends it.");
}

// Returns the tracer's exit status; 0 if it was stopped because its result isn't needed
int TracerProcess::waitForTracer()
{
    // If the tracer has stopped reading, it has found an error, so it gets two seconds to write its message.
    for (int i = 0; i < 40 && parms->status == VN_TRACER_BROKEN_PIPE && tracer.isRunning(); ++i)
        std::this_thread::sleep_for(50ms);

    while (tracer.isRunning()) {
        if (parms->status != VN_TRACER_DONE || mustStop()) {
            tracer.stop();
            return 0;
        }
        tellUserToWait();
        std::this_thread::sleep_for(20ms);
    }
    return isStopped || !parms->runTracer ? 0 : tracer.wait();
}

// Reads the pipes to their end, for at most two seconds: a program started by the tracer may keep them open.
void TracerProcess::readToEnd()
{
    const auto deadline = Clock::now() + 2s;
    if (relay.valid())
        relay.wait_until(deadline);
    if (display.valid())
        display.wait_until(deadline);
    stopReading = 1;
}

// Tells the user which pictures are missing, although the tracer ended without an error
bool TracerProcess::arePicturesThere() const
{
    bool areAllThere = true;
    for (const vn_FinishedPicture &picture :
         parms->pictures ? *parms->pictures : std::vector<vn_FinishedPicture>())
        if (access(picture.path.c_str(), F_OK) != 0) {
            areAllThere = false;
            vn_printMessage(VN_SEVERITY_ERROR, "The ray tracer has written no %s", picture.path.c_str());
        }
    return areAllThere;
}

bool TracerProcess::run()
{
    if (parms->runTracer && !startTracer())
        return false;

    parms->status = VN_TRACER_TRANSLATING;
    parms->status = parms->batch ? translate() : translateWatched();
    const int tracerStatus = waitForTracer();
    readToEnd();
    if (tracerStatus > 0)
        vn_printMessage(VN_SEVERITY_ERROR, "The ray tracer has failed with status %d", tracerStatus);
    else if (tracerStatus < 0)
        vn_printMessage(VN_SEVERITY_ERROR, "The ray tracer has crashed");
    const bool isDone = parms->status == VN_TRACER_DONE && tracerStatus == 0 && !isStopped;
    return (!isDone || !parms->runTracer || arePicturesThere()) && (!parms->batch || isDone);
}

TracerProcess::~TracerProcess()
{
    stopReading = 1;
    tracer.stop();
    if (relay.valid())
        relay.wait();
    if (display.valid())
        display.wait();
    if (window && window->isOpen())
        vn_user().closePicture(parms->waitAtEnd && !isStopped);
    VN_pipeioDestroy(&parms->sceneOutput);
    parms->commandLine = nullptr;
    parms->tracer = nullptr;
}

int VN_mentalRunTracer(VN_renderExecuteParms *parms, int preview)
{
    vn_mrChooseMode(parms, preview);
    parms->status = VN_TRACER_DONE;
    parms->stop = 0;
    parms->sceneOutput = -1;
    parms->tracerSetting = getenv("VN_MI_TRACER");
    parms->programName = VN_programName;
    VN_threadStorageCopy(&parms->procData);
    if (!VN_mutexCreate(&parms->mutex)) {
        VN_displayStatusError(
            "Could not obtain semaphore key.\nThis may be due to exhausted kernel resources.\n"
            "Try rebooting the machine.\n");
        return 0;
    }

    bool isDone = false;
    try {
        isDone = TracerProcess(parms).run();
    } catch (const std::system_error &error) { // no more threads can be created
        vn_printMessage(VN_SEVERITY_ERROR, "The ray tracer can't be run: %s", error.what());
    }
    VN_mutexDestroy(&parms->mutex);
    return isDone;
}
