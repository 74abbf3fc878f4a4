/*
 * Runs the programs of drivers as child processes and trades channel values with them through
 * shared memory, the arena. start() makes the arena once, then launches the programs one after
 * another, since they share its start fields. At each step exchange() sends outputs, lets the
 * synced drivers work, waits for the locks and takes in the inputs. A program that fails during
 * the run stays in the list, marked as lost, and is passed over from then on. post() announces a
 * change of operation, which drivers find at their next step, and the destructor uses it to end
 * them.
 */
#include "core/channel/driver_run.h"

#include <errno.h>
#include <fcntl.h>
#include <netdb.h>
#include <semaphore.h>
#include <stdlib.h>
#include <string.h>
#include <sys/mman.h>
#include <sys/time.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>

#include "core/channel/chn_take.h"
#include "core/channel/setup.h"
#include "core/channel/shared_semaphore.h"
#include "core/system/child_process.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/temporary.h"

// Two semaphores for each driver, behind the block
static constexpr size_t arenaSize = sizeof(VN_ChnShmemBlock) + 2 * vn_mostDrivers * sizeof(sem_t);
// In seconds. Drivers may be slow on a busy machine.
static constexpr double longestStep = 5, longestHandOver = 10, longestEnd = 1;

// The two semaphores lie in the arena. With a synced driver, `startSignal` lets it begin a step
// and `lock` tells that the step is done. With a free driver, `lock` is a mutex around the shared
// values, held by whichever side works on them.
struct DriverRun::Program {
    int index; // in the setup
    sem_t *lock, *startSignal;
    bool isFree, isLost = false;
    int lastError = -1; // the same error is reported once in a row
    ChildProcess process = {};
};

static double now()
{
    timespec time;
    clock_gettime(CLOCK_MONOTONIC, &time);
    return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

static double startLimit()
{
    const char *chosen = getenv("VN_DRIVER_TIMEOUT");
    const int seconds = chosen ? atoi(chosen) : 0;
    // Zero, a negative number or text without a number gives 7 seconds; 5000 is cut to 3600.
    return seconds >= 1 ? std::min(seconds, 3600) : 7;
}

// ---- The arena

DriverRun::DriverRun(_vn_Chns &channels) : setup(channels), patience(longestStep), folder(new Temporary) {}

bool DriverRun::makeArena()
{
    if (!folder->makeFolder(VN_temporaryDirectory()))
        return false;

    // The seal keeps drivers from truncating the file, which would crash this process at its next access. The file has
    // no name in the file system: drivers open it through /proc.
    if (arenaFile < 0)
        arenaFile = memfd_create("arena", MFD_CLOEXEC | MFD_ALLOW_SEALING);
    // The new size is filled with zeros, so the counts and marks in the arena begin at 0. A later
    // call after a failure can use the same file, since the seal forbids a smaller size but not
    // the same one.
    void *memory = arenaFile < 0 || ftruncate(arenaFile, arenaSize) != 0 ||
                           fcntl(arenaFile, F_ADD_SEALS, F_SEAL_SHRINK) != 0
                       ? MAP_FAILED
                       : mmap(nullptr, arenaSize, PROT_READ | PROT_WRITE, MAP_SHARED, arenaFile, 0);
    if (memory == MAP_FAILED)
        return false;

    arena = static_cast<VN_ChnShmemBlock *>(memory);
    arena->openMark = 1;
    arena->trace = setup.tracesValues;
    snprintf(arena->sceneName, sizeof arena->sceneName, "%s", vn_chnSceneName());
    return true;
}

// ---- Start

// The values of the driver's dialog, as a file for its standard input
static int openParameters(const _vn_ChnDrv &driver)
{
    const int file = memfd_create("parameters", MFD_CLOEXEC);
    const std::string &text = driver.parameters;
    // The child shares the position in the file with this process, so without going back to the
    // start it would find nothing to read.
    if (file >= 0 && write(file, text.data(), text.size()) == ssize_t(text.size()))
        lseek(file, 0, SEEK_SET);
    return file;
}

// The same values in a file with a name, for a program that sends them to another machine
std::string DriverRun::writeParameters(const _vn_ChnDrv &driver, int index) const
{
    const std::string path = folder->path() + "/parameters." + std::to_string(index);
    const std::unique_ptr<FILE, int (*)(FILE *)> file(
        driver.parameters.empty() ? nullptr : fopen(path.c_str(), "we"),
        [](FILE *opened) { return opened ? fclose(opened) : 0; });
    // The file is closed, and with that written out, when this returns, so the program finds it
    // complete. Without parameters, or if the file can't be opened, the fixed word takes the place
    // of the path.
    return file && fputs(driver.parameters.c_str(), file.get()) >= 0 ? path : "DRIVER_NO_CUS_FILE";
}

// A program that broadcasts to several machines has a file beside it: "VANT-BROADCAST", "on" or "off", and the port.
static std::optional<int> broadcastPort(const std::string &program, bool mustBeOn)
{
    FILE *file = vn_openToRead((program + ".brd").c_str());
    if (!file)
        return std::nullopt;
    char title[512], state[80];
    int port = 0;
    const bool isWhole = fgets(title, sizeof title, file) && strncmp(title, "VANT-BROADCAST", 14) == 0 &&
                         fscanf(file, "%79s %d", state, &port) == 2 && port > 0 && port < 65536;
    fclose(file);
    // With "off 2000" in the second line, the port is 2000 for a caller that takes either state
    // and none for one that needs "on".
    return isWhole && (!mustBeOn || strncmp(state, "on", 2) == 0) ? std::optional(port) : std::nullopt;
}

static bool isMachine(const std::string &name)
{
    addrinfo *address = nullptr;
    const bool isKnown = !name.empty() && getaddrinfo(name.c_str(), nullptr, nullptr, &address) == 0;
    if (address)
        freeaddrinfo(address);
    if (!isKnown)
        vn_printMessage(VN_SEVERITY_ERROR,
                        name.empty() ? "Please pick a machine to launch on !!"
                                     : "Invalid machine %s to launch on !!",
                        name.c_str());
    return isKnown;
}

static bool refuse(const char *format, const std::string &text)
{
    vn_printMessage(VN_SEVERITY_ERROR, format, text.c_str());
    return false;
}

// A scene gives only the name of a program; the program itself is taken from the folders of drivers.
bool DriverRun::start(int index)
{
    _vn_ChnDrv &driver = setup.drivers[size_t(index)];
    const std::string path = vn_chnProgram(driver);
    if (!vn_chnIsFileName(driver.name) || access(path.c_str(), F_OK) != 0)
        return refuse("Cannot find '%s' driver executable.", driver.name);
    if (access(path.c_str(), X_OK) != 0)
        return refuse("Driver '%s' does not have execution permission.", driver.name);
    if (driver.remote != VN_CHN_LOCAL && !isMachine(driver.remoteHost))
        return false;

    // Driver n has semaphores 2n and 2n + 1, so driver 3 has 6 and 7. The index must be below
    // vn_mostDrivers, for which the arena has room.
    auto *semaphores = reinterpret_cast<sem_t *>(arena + 1);
    Program &program = *programs.emplace_back(new Program{
        index, semaphores + 2 * index, semaphores + 2 * index + 1, driver.runMode != VN_CHN_SYNCED});
    sem_init(program.lock, /*pshared=*/1, program.isFree); // a free driver may take its lock at once
    sem_init(program.startSignal, /*pshared=*/1, 0);
    // Offsets are passed, not addresses, since a driver maps the arena at an address of its own.
    const auto offset = [this](const sem_t *semaphore) {
        return uint32_t(reinterpret_cast<const char *>(semaphore) - reinterpret_cast<const char *>(arena));
    };
    arena->startLockSema = offset(program.lock);
    arena->startRunSema = offset(program.startSignal);
    arena->startDriver = index;
    arena->startFirstChannel = vn_chnFirstChannel(setup, index);
    arena->startNbDofs = int(driver.dofs.size());
    arena->startFreeRun = program.isFree;
    arena->startFrequency = driver.runMode == VN_CHN_FREQUENCY ? driver.frequency : 0;
    // The pid of the driver started before would otherwise end the wait in waitForStart() at once,
    // and its magic and version would pass for those of this one.
    arena->magic = arena->version = arena->startedPid = 0;
    for (size_t i = 0; i < driver.dofs.size(); ++i) {
        VN_ShmemData &data = arena->channels[size_t(arena->startFirstChannel) + i];
        data = {0, 0, 0, driver.dofs[i].type, driver.dofs[i].on};
        driver.dofs[i].silent = driver.dofs[i].type == VN_CHN_INPUT;
    }

    // A driver that runs here uses the broadcast port only if the file says "on". One that listens
    // takes it in either state, and for one on another machine the file isn't read.
    const std::optional<int> broadcast = driver.remote == VN_CHN_OTHER_MACHINE
                                             ? std::nullopt
                                             : broadcastPort(path, driver.remote == VN_CHN_LOCAL);
    constexpr int firstPort = 1125; // of drivers on other machines
    // Without a broadcast port, driver 2 gets 1125 + 2 = 1127, so such drivers have different
    // ports.
    const std::string port = std::to_string(broadcast.value_or(firstPort + index));
    const std::string parameters = writeParameters(driver, index);
    const std::string folderThere =
        (driver.remoteDirectory.empty() ? path.substr(0, path.rfind('/')) : driver.remoteDirectory) + "/";
    // The list holds pointers into `path`, `port`, `parameters` and `folderThere`, so these
    // strings must live unchanged until the program has started.
    std::vector<const char *> arguments = {path.c_str(), "-VN_RUN"};
    if (driver.remote == VN_CHN_OTHER_MACHINE)
        arguments.insert(arguments.end(),
                         {"-mode", "LOCAL_SERVER", driver.remoteHost.c_str(), port.c_str(),
                          parameters.c_str(), "tcp", folderThere.c_str(), driver.name.c_str()});
    else if (broadcast && driver.remote == VN_CHN_BROADCAST)
        arguments.insert(arguments.end(), {"-mode", "LISTEN", driver.remoteHost.c_str(), port.c_str()});
    else if (broadcast)
        arguments.insert(arguments.end(), {"-mode", "BROAD_LOCAL", port.c_str()});
    else if (driver.remote == VN_CHN_BROADCAST)
        vn_printMessage(VN_SEVERITY_WARNING, "Driver %s isn't broadcast: it runs here", driver.name.c_str());
    arguments.push_back(nullptr);
    const int input = openParameters(driver), output = open("/dev/null", O_WRONLY | O_CLOEXEC);
    // MFD_CLOEXEC keeps the arena's file from the child, so the driver opens it anew through this
    // process's entry in /proc, which works as long as arenaFile stays open. The path from
    // keptFile() must be the one that collectKeptValues() reads later.
    const bool hasStarted = program.process.start(
        arguments.data(), {{input, STDIN_FILENO}, {output, STDOUT_FILENO}},
        {"VN_CHNL_ARENA_NAME=/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(arenaFile),
         "CHNL_BUFFER_FILE=" + keptFile(index)});
    close(input);
    close(output);
    return hasStarted ? waitForStart(program) : refuse("Cannot start '%s' driver.", driver.name);
}

bool DriverRun::waitForStart(Program &program)
{
    const std::string &name = setup.drivers[size_t(program.index)].name;
    const double end = now() + startLimit();
    // Goes with the release store in ChannelDriver: once the pid is seen, the magic, the version
    // and the buffer types written before it are visible too.
    while (!__atomic_load_n(&arena->startedPid, __ATOMIC_ACQUIRE)) {
        if (!program.process.isRunning())
            return refuse("Cannot start '%s' driver.", name);
        if (now() > end) {
            if (setup.drivers[size_t(program.index)].remote == VN_CHN_OTHER_MACHINE)
                vn_printMessage(VN_SEVERITY_MESSAGE,
                                "The other machine may need more time (VN_DRIVER_TIMEOUT, in seconds), "
                                "or its full name");
            return refuse("Timed out waiting for '%s'.", name);
        }
        usleep(1000);
    }
    if (arena->magic == vn_chnMagic && arena->version == vn_chnVersion)
        return true;
    // The array may be full without a closing zero, so the length is limited. The text is shown
    // only if the magic fits.
    const std::string text(arena->driverText, strnlen(arena->driverText, sizeof arena->driverText));
    return refuse("%s driver - incompatible version",
                  arena->magic == vn_chnMagic && !text.empty() ? name + " (" + text + ")" : name);
}

bool DriverRun::start(const std::vector<int> &indexes)
{
    if (indexes.empty())
        return true;
    if (!arena && !makeArena())
        return refuse("Cannot initialise channel communications: %s", strerror(errno));
    for (const int index : indexes) {
        if (wasStarted(index))
            continue;
        const size_t before = programs.size();
        if (!start(index)) {
            // Only the failed program is taken off; those started earlier in this loop stay in the
            // list.
            programs.resize(before);
            return false;
        }
        ++arena->driverCount;
    }
    return true;
}

// Drivers that have failed aren't started again.
bool DriverRun::wasStarted(int index) const
{
    return std::ranges::any_of(programs, [=](const auto &program) { return program->index == index; });
}

// ---- Steps

void DriverRun::post(VN_ChannelOperation operation)
{
    if (!arena)
        return;
    arena->takeNo = setup.takeNumber;
    arena->takeType = vn_chnSaveFileType;
    arena->postedOp = operation; // before `pending`, since drivers read it when they find `pending` set
    std::ranges::fill(arena->pending, int16_t(1));
}

void DriverRun::startTimer(float sceneTime)
{
    if (!arena)
        return;
    timeval time;
    // Drivers subtract this from their own gettimeofday(), so it has to be the time of day and not
    // now().
    gettimeofday(&time, nullptr);
    arena->timerSeconds = int32_t(time.tv_sec);
    arena->timerMicroseconds = int32_t(time.tv_usec);
    arena->sceneStartTime = sceneTime;
    arena->lastTime = 0;
    // Comes last, since from then on drivers count their times from the fields above.
    arena->timerOn = 1;
}

void DriverRun::stopTimer()
{
    if (arena)
        arena->timerOn = 0;
}

void DriverRun::giveUp(Program &program, const char *what)
{
    const std::string &name = setup.drivers[size_t(program.index)].name;
    vn_printMessage(VN_SEVERITY_WARNING, "Driver %s %s - channel run will continue", name.c_str(), what);
    program.isLost = true;
    program.process.stop();
    lostNames += (lostNames.empty() ? "" : ", ") + name;
}

bool DriverRun::waitForLock(Program &program)
{
    const char *what = "doesn't answer";
    // The semaphore is tried in slices, so that a damaged one or a dead program is noticed before
    // `patience` runs out. The take comes before the check of the process, so a driver that
    // finished its step and then ended still delivers it.
    for (const double end = now() + patience; now() < end;) {
        if (vn_semaphoreIsDamaged(program.lock)) {
            what = "has written over what it shares";
            break;
        }
        if (vn_semaphoreTake(program.lock, 20'000'000))
            return true;
        if (!program.process.isRunning()) {
            what = "died";
            break;
        }
    }
    giveUp(program, what);
    return false;
}

void DriverRun::sendValues(const Program &program)
{
    const std::vector<_vn_ChnDof> &dofs = setup.drivers[size_t(program.index)].dofs;
    VN_ShmemData *data = arena->channels + vn_chnFirstChannel(setup, program.index);
    for (size_t i = 0; i < dofs.size(); ++i)
        if (dofs[i].type == VN_CHN_OUTPUT && dofs[i].on) {
            data[i].value = dofs[i].value;
            // Tells the driver whether a formula has set the output since the last exchange; if
            // not, the value is the former one.
            data[i].written = dofs[i].fresh;
            trace("to", int(i), data[i]);
        }
}

// Infinite values and NaN are ignored.
void DriverRun::receiveValues(const Program &program)
{
    std::vector<_vn_ChnDof> &dofs = setup.drivers[size_t(program.index)].dofs;
    VN_ShmemData *data = arena->channels + vn_chnFirstChannel(setup, program.index);
    for (size_t i = 0; i < dofs.size(); ++i) {
        // One copy is used throughout: the memory is shared, so a second reading could differ from
        // the value that was checked.
        const VN_ShmemData read = data[i];
        if (dofs[i].type == VN_CHN_INPUT)
            trace("from", int(i), read);
        // For outputs this is false, which clears the mark that VN_chnSetValue() set. If an input
        // has nothing new, its last value and time stay.
        dofs[i].fresh = dofs[i].type == VN_CHN_INPUT && dofs[i].on && read.written &&
                        std::isfinite(read.value) && std::isfinite(read.time);
        if (dofs[i].fresh) {
            dofs[i].value = read.value;
            dofs[i].time = read.time;
            dofs[i].silent = false;
        }
        // Without this, the same value would count as new at the next step.
        data[i].written = 0;
    }
}

void DriverRun::trace(const char *what, int channel, const VN_ShmemData &data) const
{
    if (setup.tracesValues)
        fprintf(stderr, "%s driver: channel %d, value %f, time %f, written %d, type %d, active %d\n", what,
                channel, double(data.value), double(data.time), data.written, data.type, data.active);
}

// All synced drivers are started before the first is waited for, so that they work in parallel.
bool DriverRun::exchange()
{
    for (const auto &program : programs)
        if (!program->isLost && !program->isFree) {
            // The outputs must be there before the signal, as the driver may read them as soon as
            // it wakes.
            sendValues(*program);
            vn_semaphorePost(program->startSignal);
        }
    for (const auto &program : programs) {
        if (program->isLost || !waitForLock(*program))
            continue;
        // A free driver may be in the middle of a step until its lock is taken, so its outputs
        // can't be sent earlier; the lock then goes back to it. A synced driver gets no post here,
        // since it waits for the signal of the next exchange.
        if (program->isFree)
            sendValues(*program);
        receiveValues(*program);
        if (program->isFree)
            vn_semaphorePost(program->lock);
    }
    reportError();
    // False once all drivers are lost, while a run without drivers can go on.
    return programs.empty() ||
           std::ranges::any_of(programs, [](const auto &program) { return !program->isLost; });
}

// ---- Values that drivers keep

std::string DriverRun::keptFile(int index) const
{
    return folder->path() + "/kept." + std::to_string(index);
}

bool DriverRun::keepWholeFormulas(const std::vector<std::vector<vn_ChnRef>> &formulas)
{
    if (!arena)
        return false;
    // Returns a reference into the arena, so assigning through it changes what the driver keeps.
    // The drivers must have started before, since ChannelDriver fills these fields when it is
    // constructed.
    const auto kept = [this](vn_ChnRef channel) -> int32_t & {
        return arena->bufferType[vn_chnFirstChannel(setup, channel.driver) + channel.dof];
    };
    bool isFound = false;
    for (const std::vector<vn_ChnRef> &channels : formulas) {
        // If a formula uses A, marked VN_CHN_KEEP, and B, which keeps nothing, B becomes
        // VN_CHN_KEEP_FOR_OTHERS. That mark doesn't count here, so a formula of B and C alone
        // isn't included because of it.
        if (std::ranges::none_of(channels, [&](vn_ChnRef channel) { return kept(channel) == VN_CHN_KEEP; }))
            continue;
        isFound = true;
        for (const vn_ChnRef channel : channels)
            if (kept(channel) != VN_CHN_KEEP)
                kept(channel) = VN_CHN_KEEP_FOR_OTHERS;
    }
    return isFound;
}

std::vector<KeptChannel> DriverRun::collectKeptValues()
{
    std::vector<KeptChannel> keptChannels;
    if (!arena)
        return keptChannels;

    post(VN_CHN_OP_REFINE);
    patience = longestHandOver;
    const double end = now() + patience;
    const auto isBusy = [this](const auto &program) {
        return !program->isLost && arena->pending[program->index];
    };
    // A synced driver moves on only when it gets a signal, so exchange() is repeated until the
    // remaining drivers have cleared their marks, all are lost or the time is up.
    while (exchange() && std::ranges::any_of(programs, isBusy) && now() < end)
        usleep(1000);
    exchange(); // a free driver may have just begun to write its file
    patience = longestStep;
    post(VN_CHN_OP_STOP);

    for (const auto &program : programs) {
        std::vector<_vn_ChnDof> &dofs = setup.drivers[size_t(program->index)].dofs;
        int32_t *waiting = arena->pipeCount + vn_chnFirstChannel(setup, program->index);
        // A driver raises these counts only after its file has been closed without an error. Lost
        // drivers are looked at too, since they may have finished their files before.
        if (std::any_of(waiting, waiting + dofs.size(), [](int32_t blocks) { return blocks > 0; }))
            vn_chnReadKept(keptFile(program->index), &dofs, &keptChannels);
        // Back to 0, so that a later call doesn't take the same file for a new one.
        std::fill_n(waiting, dofs.size(), 0);
    }
    return keptChannels;
}

// ---- Errors

static constexpr const char *standardErrors[] = {
    "Unable to allocate enough memory",
    "driverSetDofValue() - Invalid degree of freedom index",
    "Unable to initialise channel communications",
    "Unable to close down channel communications",
    "Channel communication problem - Unable to acquire write semaphore",
    "Channel communication problem - Unable to release read semaphore",
    "Channel communication problem - Unable to send message to vant",
    "Invalid port",
    "No read or write permissions for port",
    "Cannot open port",
    "Cannot initialise port",
    "Cannot read port",
    "Cannot write port",
    "Cannot set port baud rate",
    "Invalid port baud rate - using 9600",
    "No read permission for .drv configuration file",
    "Cannot open .drv configuration file",
    "Invalid file id for .drv configuration file",
    "Invalid version number for .drv configuration file",
    "Cannot open audio port",
    "driverGetDofType() - Invalid degree of freedom index",
    "driverGetDofActive() - Invalid degree of freedom index",
    "driverGetDofInfo() - invalid degree of freedom index",
};

// After a fatal error the run goes on without the driver.
void DriverRun::reportError()
{
    // Clearing the flags while reading them keeps an error from being handled again at the next
    // step. Without an arena there are no programs either, so the search below doesn't touch it.
    const int flags = arena ? std::exchange(arena->errorFlags, 0) : 0;
    const auto program = std::ranges::find_if(programs, [this](const auto &candidate) {
        return !candidate->isLost && candidate->index == arena->errorDriver;
    });
    if (!flags || program == programs.end())
        return;

    // Errors 4, 4, 7, 4 from one driver are reported as 4, 7, 4. A fatal one gets through in any
    // case, since the driver has to be given up.
    if (std::exchange((*program)->lastError, arena->errorNumber) == arena->errorNumber &&
        !(flags & VN_CHN_ERROR_FATAL))
        return;

    const _vn_ChnDrv &driver = setup.drivers[size_t((*program)->index)];
    // A negative number becomes a huge one here, so it fails both comparisons and is told as a
    // plain number.
    const auto number = size_t(arena->errorNumber);
    const std::string text = flags & VN_CHN_ERROR_STANDARD && number < std::size(standardErrors)
                                 ? standardErrors[number]
                             : !(flags & VN_CHN_ERROR_STANDARD) && number < driver.errors.size()
                                 ? driver.errors[number]
                                 : "error number " + std::to_string(arena->errorNumber);
    const bool isFatal = flags & VN_CHN_ERROR_FATAL;
    vn_printMessage(isFatal ? VN_SEVERITY_ERROR : VN_SEVERITY_WARNING, "from %s driver: %s",
                    driver.name.c_str(), text.c_str());
    if (isFatal)
        giveUp(**program, "gave up");
}

// ---- End

DriverRun::~DriverRun()
{
    post(VN_CHN_OP_EXIT);
    // A synced driver waits for its signal and would otherwise not notice the operation; a free
    // one finds it at its next step by itself.
    for (const auto &program : programs)
        if (!program->isLost)
            vn_semaphorePost(program->startSignal);
    // One limit for all drivers together, so this wait doesn't grow with their number. Programs
    // still running after it are stopped.
    const double end = now() + longestEnd;
    for (const auto &program : programs) {
        while (program->process.isRunning() && now() < end)
            usleep(1000);
        program->process.stop();
    }
    if (arena)
        munmap(arena, arenaSize);
    if (arenaFile >= 0)
        close(arenaFile);
}
