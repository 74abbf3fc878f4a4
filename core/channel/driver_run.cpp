#include "core/channel/driver_run.h"

#include <errno.h>
#include <fcntl.h>
#include <semaphore.h>
#include <stdlib.h>
#include <string.h>
#include <sys/mman.h>
#include <sys/time.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>

#include "core/channel/setup.h"
#include "core/database/listnode.h"
#include "core/model/current_scene.h"
#include "core/system/child_process.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/temporary.h"
#include "core/ui/status.h"

// Two for each driver, behind the block
static constexpr size_t arenaSize = sizeof(VN_ChnShmemBlock) + 2 * vn_mostDrivers * sizeof(sem_t);
static constexpr double longestStep = 1; // seconds

struct DriverRun::Program {
    int place; // in the setup
    sem_t *lock, *run;
    bool isFree, isLost = false;
    int lastError = -1; // told once in a row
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
    return seconds >= 1 ? std::min(seconds, 3600) : 7;
}

// ---- The arena

DriverRun::DriverRun(_vn_Chns &channels) : setup(channels), folder(new Temporary) {}

bool DriverRun::makeArena()
{
    if (!folder->makeFolder(VN_temporaryDirectory()))
        return false;
    const std::string path = folder->path() + "/arena";
    const int file = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    void *memory = file < 0 || ftruncate(file, arenaSize) != 0
                       ? MAP_FAILED
                       : mmap(nullptr, arenaSize, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (file >= 0)
        close(file);
    if (memory == MAP_FAILED)
        return false;

    arena = static_cast<VN_ChnShmemBlock *>(memory);
    arena->openMark = 1;
    if (const __VN_Elem *scene = VN_elemdictGetElemFromScene(vn_currentDict(), nullptr))
        snprintf(arena->sceneName, sizeof arena->sceneName, "%s", scene->listNode->name);
    return true;
}

// ---- Start

// What its dialog holds, on its standard input
static int parametersOf(const _vn_ChnDrv &driver)
{
    const int file = memfd_create("parameters", MFD_CLOEXEC);
    const std::string &text = driver.parameters;
    if (file >= 0 && write(file, text.data(), text.size()) == ssize_t(text.size()))
        lseek(file, 0, SEEK_SET);
    return file;
}

static bool refuse(const char *format, const std::string &driver)
{
    vn_printMessage(VN_SEVERITY_ERROR, format, driver.c_str());
    return false;
}

// Programs come from the folder of drivers alone, whatever a scene says.
bool DriverRun::start(int place)
{
    const _vn_ChnDrv &driver = setup.drivers[size_t(place)];
    const std::string path = vn_chnFolder() + "/" + driver.name;
    if (!vn_chnIsFileName(driver.name) || access(path.c_str(), F_OK) != 0)
        return refuse("Cannot find '%s' driver executable.", driver.name);
    if (access(path.c_str(), X_OK) != 0)
        return refuse("Driver '%s' does not have execution permission.", driver.name);

    auto *semaphores = reinterpret_cast<sem_t *>(arena + 1);
    Program &program = *programs.emplace_back(new Program{
        place, semaphores + 2 * place, semaphores + 2 * place + 1, driver.runMode != VN_CHN_SYNCED});
    sem_init(program.lock, 1, program.isFree);
    sem_init(program.run, 1, 0);
    const auto offset = [this](const sem_t *semaphore) {
        return uint32_t(reinterpret_cast<const char *>(semaphore) - reinterpret_cast<const char *>(arena));
    };
    arena->startLockSema = offset(program.lock);
    arena->startRunSema = offset(program.run);
    arena->startDriver = place;
    arena->startFirstChannel = vn_chnFirstChannel(setup, place);
    arena->startNbDofs = int(driver.dofs.size());
    arena->startFreeRun = program.isFree;
    arena->startFrequency = driver.runMode == VN_CHN_FREQUENCY ? driver.frequency : 0;
    arena->magic = arena->version = arena->startedPid = 0;
    for (size_t i = 0; i < driver.dofs.size(); ++i) {
        VN_ShmemData &data = arena->channels[size_t(arena->startFirstChannel) + i];
        data = {0, 0, 0, driver.dofs[i].type, driver.dofs[i].on};
    }

    const std::string port = std::to_string(1125 + place);
    const std::string folderThere =
        (driver.remoteDirectory.empty() ? vn_chnFolder() : driver.remoteDirectory) + "/";
    std::vector<const char *> arguments = {path.c_str(), "-VN_RUN"};
    if (driver.remote == VN_CHN_OTHER_MACHINE)
        arguments.insert(arguments.end(),
                         {"-mode", "LOCAL_SERVER", driver.remoteHost.c_str(), port.c_str(),
                          "DRIVER_NO_CUS_FILE", "tcp", folderThere.c_str(), driver.name.c_str()});
    else if (driver.remote == VN_CHN_BROADCAST)
        arguments.insert(arguments.end(), {"-mode", "LISTEN", driver.remoteHost.c_str(), port.c_str()});
    arguments.push_back(nullptr);
    const int input = parametersOf(driver), output = open("/dev/null", O_WRONLY | O_CLOEXEC);
    const bool started =
        program.process.start(arguments.data(), {{input, STDIN_FILENO}, {output, STDOUT_FILENO}},
                              {"VN_CHNL_ARENA_NAME=" + folder->path() + "/arena"});
    close(input);
    close(output);
    return started ? begins(program) : refuse("Cannot start '%s' driver.", driver.name);
}

bool DriverRun::begins(Program &program)
{
    const std::string &name = setup.drivers[size_t(program.place)].name;
    const double end = now() + startLimit();
    while (!__atomic_load_n(&arena->startedPid, __ATOMIC_ACQUIRE)) {
        if (!program.process.isRunning())
            return refuse("Cannot start '%s' driver.", name);
        if (now() > end)
            return refuse("Timed out waiting for '%s'.", name);
        usleep(1000);
    }
    return (arena->magic == vn_chnMagic && arena->version == vn_chnVersion) ||
           refuse("%s driver - incompatible version", name);
}

bool DriverRun::start(const std::vector<int> &places)
{
    if (places.empty())
        return true;
    if (!makeArena())
        return refuse("Cannot initialise channel communications: %s", strerror(errno));
    arena->driverCount = int(places.size());
    return std::ranges::all_of(places, [this](int place) { return start(place); });
}

// ---- Steps

void DriverRun::post(VN_ChannelOperation operation)
{
    if (!arena)
        return;
    std::ranges::fill(arena->pending, int16_t(1));
    arena->postedOp = operation;
}

void DriverRun::startTimer(float sceneTime)
{
    if (!arena)
        return;
    timeval time;
    gettimeofday(&time, nullptr);
    arena->timerSeconds = int32_t(time.tv_sec);
    arena->timerMicroseconds = int32_t(time.tv_usec);
    arena->sceneStartTime = sceneTime;
    arena->lastTime = 0;
    arena->timerOn = 1;
}

void DriverRun::stopTimer()
{
    if (arena)
        arena->timerOn = 0;
}

void DriverRun::lose(Program &program, const char *what)
{
    const std::string &name = setup.drivers[size_t(program.place)].name;
    vn_printMessage(VN_SEVERITY_WARNING, "Driver %s %s - channel run will continue", name.c_str(), what);
    program.isLost = true;
    program.process.stop();
    lostNames += (lostNames.empty() ? "" : ", ") + name;
}

bool DriverRun::takesTurn(Program &program)
{
    for (const double end = now() + longestStep; now() < end;) {
        timespec until;
        clock_gettime(CLOCK_REALTIME, &until);
        until.tv_nsec += 20000000;
        until.tv_sec += until.tv_nsec / 1000000000;
        until.tv_nsec %= 1000000000;
        if (sem_timedwait(program.lock, &until) == 0)
            return true;
        if (errno == ETIMEDOUT && !program.process.isRunning()) {
            lose(program, "died");
            return false;
        }
    }
    lose(program, "doesn't answer");
    return false;
}

void DriverRun::give(const Program &program)
{
    const std::vector<_vn_ChnDof> &dofs = setup.drivers[size_t(program.place)].dofs;
    VN_ShmemData *data = arena->channels + vn_chnFirstChannel(setup, program.place);
    for (size_t i = 0; i < dofs.size(); ++i)
        if (dofs[i].type == VN_CHN_OUTPUT && dofs[i].on) {
            data[i].value = dofs[i].value;
            data[i].written = dofs[i].fresh;
        }
}

// What is no number changes nothing.
void DriverRun::take(const Program &program)
{
    std::vector<_vn_ChnDof> &dofs = setup.drivers[size_t(program.place)].dofs;
    VN_ShmemData *data = arena->channels + vn_chnFirstChannel(setup, program.place);
    for (size_t i = 0; i < dofs.size(); ++i) {
        const VN_ShmemData &read = data[i];
        dofs[i].fresh = dofs[i].type == VN_CHN_INPUT && dofs[i].on && read.written &&
                        std::isfinite(read.value) && std::isfinite(read.time);
        if (dofs[i].fresh) {
            dofs[i].value = read.value;
            dofs[i].time = read.time;
        }
        data[i].written = 0;
    }
}

// All synced drivers work at the same time.
bool DriverRun::exchange()
{
    for (const auto &program : programs)
        if (!program->isLost && !program->isFree) {
            give(*program);
            sem_post(program->run);
        }
    for (const auto &program : programs) {
        if (program->isLost || !takesTurn(*program))
            continue;
        if (program->isFree)
            give(*program);
        take(*program);
        if (program->isFree)
            sem_post(program->lock);
    }
    reportError();
    return programs.empty() ||
           std::ranges::any_of(programs, [](const auto &program) { return !program->isLost; });
}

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

// A driver that can't go on is left behind like one that died.
void DriverRun::reportError()
{
    const int flags = arena ? std::exchange(arena->errorFlags, 0) : 0;
    const auto program = std::ranges::find_if(
        programs, [this](const auto &each) { return !each->isLost && each->place == arena->errorDriver; });
    if (!flags || program == programs.end())
        return;

    if (std::exchange((*program)->lastError, arena->errorNumber) == arena->errorNumber &&
        !(flags & VN_CHN_ERROR_FATAL))
        return;

    const _vn_ChnDrv &driver = setup.drivers[size_t((*program)->place)];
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
        lose(**program, "gave up");
}

// ---- End

DriverRun::~DriverRun()
{
    post(VN_CHN_OP_EXIT);
    for (const auto &program : programs)
        if (!program->isLost)
            sem_post(program->run);
    const double end = now() + longestStep;
    for (const auto &program : programs) {
        while (program->process.isRunning() && now() < end)
            usleep(1000);
        program->process.stop();
    }
    if (arena)
        munmap(arena, arenaSize);
}
