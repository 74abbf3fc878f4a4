// The emergency save. Memory may be damaged and locks be held, so the scene is saved by a copy of the process: if that
// one fails as well, or hangs, this one still ends.

#include <algorithm>
#include <atomic>
#include <dlfcn.h>
#include <errno.h>
#include <fcntl.h>
#include <fstream>
#include <iterator>
#include <limits.h>
#include <sched.h>
#include <set>
#include <signal.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <strings.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/scenefile.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/unsaved.h"
#include "core/system/child_process.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "editor/paint/clips.h"
#include "editor/system/emergency.h"
#include "editor/ui/module.h"
#include "platform/gl/gl.h"

// Seconds; for a save in all places together, and for how long it may stand still in one. An alarm ends a process that hangs
static constexpr int SAVE_LIMIT = 600, STILL_LIMIT = 150, COMPARE_LIMIT = 10, LEAVE_LIMIT = 20;

static bool enabled = false;
static std::atomic<pid_t> saver = 0; // thread that has crashed; the others may have met the same damage
static const VN_ProcData *application = nullptr; // its main thread's, with the scene that the user sees
static std::vector<std::string> places; // databases that the scene may be saved in, the wanted one first
static char *hasOneThread = nullptr;    // what the memory functions ask before they lock anything
static cpu_set_t cores;                 // that the process may use

// ---- Setting up ----

static std::string temporaryDirectory()
{
    const char *wanted = getenv("TMPDIR");
    std::string directory = wanted && *wanted ? wanted : VN_temporaryDirectory();
    if (directory.empty())
        directory = "/tmp";
    return directory;
}

// False: the user wants none. A value that is no directory means the usual one.
static bool findWantedDirectory(std::string *directory)
{
    const char *wanted = getenv("VN_EMERGENCY_SAVE");
    if (wanted && (!strcmp(wanted, "0") || !strcasecmp(wanted, "off")))
        return false;

    *directory = temporaryDirectory();
    char whole[PATH_MAX];
    struct stat info;
    if (wanted && strcmp(wanted, "1") && strcasecmp(wanted, "on") && realpath(wanted, whole) &&
        stat(whole, &info) == 0 && S_ISDIR(info.st_mode) && access(whole, W_OK) == 0)
        *directory = whole;
    return true;
}

void VN_setupEmergencySave(int enable)
{
    std::string wanted;
    enabled = enable && !VN_standaloneRenderer && findWantedDirectory(&wanted);
    places.clear();
    if (!enabled)
        return;

    application = VN_procData;
    // Nobody can take the name by chance; the database is only made when it is needed. Until then a directory may go, or
    // its disk be full.
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    const std::string name = "/vnKO-" + std::to_string(getpid()) + "-" + std::to_string(now.tv_nsec);
    for (std::string directory :
         {wanted, std::string("/var/tmp"), std::string("/tmp"), std::string(VN_homedir)}) {
        while (directory.size() > 1 && directory.back() == '/')
            directory.pop_back();
        if (std::find(places.begin(), places.end(), directory + name) == places.end())
            places.push_back(directory + name);
    }
    sched_getaffinity(0, sizeof cores, &cores);
    void *system = dlopen("libc.so.6", RTLD_LAZY | RTLD_NOLOAD);
    hasOneThread = system ? static_cast<char *>(dlsym(system, "__libc_single_threaded")) : nullptr;
}

int VN_emergencySaveEnabled()
{
    return enabled;
}

// ---- The command line ----

static std::vector<std::string> commandWords;
static std::string commandLine;

const char *VN_replicateCommandLine(int count, char **arguments)
{
    commandWords.assign(arguments, arguments + (count > 0 ? count : 0));
    commandLine.clear();
    for (const std::string &word : commandWords)
        commandLine += word + " ";
    return commandLine.c_str();
}

const char *VN_returnCommandLine()
{
    return commandLine.c_str();
}

// Later, when this process has let go of display and locks.
static void startAgain()
{
    if (fork() != 0)
        return;
    setsid();
    sched_setaffinity(0, sizeof cores, &cores);
    sleep(2);
    std::vector<char *> arguments;
    for (std::string &word : commandWords)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);
    execvp(arguments[0], arguments.data());
    fprintf(stderr, "%s can't be started again: %s\n", arguments[0], strerror(errno));
    _exit(127);
}

// ---- The notes that the next start reads ----

namespace
{
struct Note {
    std::string path, database, machine; // older ones name no machine
};
} // namespace

// Several machines may share a home, and none sees the temporary files of another. Some have one name, as "localhost".
static std::string thisMachine()
{
    char name[256] = "";
    gethostname(name, sizeof name - 1);
    std::string id;
    std::getline(std::ifstream("/etc/machine-id"), id);
    return std::string(name) + " " + id;
}

// One for each session that ended so, as all do that lose the same display. They lie at home, or where that is full, among the
// temporary files
static std::vector<std::string> notePaths()
{
    constexpr int mostSessions = 99;
    std::vector<std::string> paths;
    for (const std::string &folder : {std::string(VN_homedir), temporaryDirectory()})
        for (int number = 1; number <= mostSessions; ++number)
            paths.push_back(folder + "/.vnCrashLog" + (number > 1 ? std::to_string(number) : ""));
    return paths;
}

// Without a database: there is none of this user
static Note readNote(const std::string &path)
{
    Note note = {path, "", ""};
    struct stat info;
    if (lstat(path.c_str(), &info) != 0 || !S_ISREG(info.st_mode) || info.st_uid != getuid())
        return note;
    std::ifstream file(path);
    std::string line;
    for (int number = 1; std::getline(file, line); ++number)
        if (number == 1)
            note.database = line;
        else if (number == 5)
            note.machine = line;
    return note;
}

// Its own machine offers the scene.
static bool isOfferedElsewhere(const Note &note)
{
    return !note.machine.empty() && note.machine != thisMachine() && access(note.database.c_str(), F_OK) != 0;
}

static Note told;                       // what the user is asked about
static std::set<std::string> forgotten; // databases: their notes may be impossible to remove

char *VN_lastCrashLog(int remove)
{
    if (remove) {
        // Another session may have taken its name meanwhile.
        if (readNote(told.path).database == told.database)
            unlink(told.path.c_str());
        forgotten.insert(told.database);
        return nullptr;
    }

    for (const std::string &path : notePaths()) {
        Note note = readNote(path);
        if (note.database.empty() || forgotten.contains(note.database) || isOfferedElsewhere(note))
            continue;
        told = std::move(note);
        return strdup(told.database.c_str());
    }
    return nullptr;
}

static bool writeNote(const std::string &path, const std::string &database)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file < 0)
        return false;
    const time_t now = time(nullptr);
    char date[32] = "";
    ctime_r(&now, date);
    const bool isWritten = dprintf(file, "%s\n%sLast VN|3D blammo\nHello Mum !\n%s\n", database.c_str(), date,
                                   thisMachine().c_str()) > 0;
    if (close(file) == 0 && isWritten)
        return true;
    unlink(path.c_str());
    return false;
}

// Where machines that are gone have left notes under all names, the oldest of these makes room.
static void makeRoom(const std::vector<std::string> &paths)
{
    std::string oldest;
    timespec oldestTime = {};
    for (const std::string &path : paths) {
        struct stat info;
        if (lstat(path.c_str(), &info) != 0)
            return; // there was room
        const bool isOlder = oldest.empty() || info.st_mtim.tv_sec < oldestTime.tv_sec;
        if (isOlder && isOfferedElsewhere(readNote(path))) {
            oldest = path;
            oldestTime = info.st_mtim;
        }
    }
    unlink(oldest.c_str());
}

static void noteRescue(const std::string &database)
{
    const std::vector<std::string> paths = notePaths();
    const auto write = [&](const std::string &path) { return writeNote(path, database); };
    if (std::ranges::any_of(paths, write))
        return;
    makeRoom(paths);
    std::ranges::any_of(paths, write);
}

// ---- Saving ----

enum Outcome : int { SAVED, FAILED, NEEDLESS }; // also how the copy of the process ends

static bool hasObjects()
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (vn_kindOfNode(node->type) != VN_CHAP_CAMERAS)
            return true;
    return false;
}

// Memory that is damaged may end whoever looks at all of it: then the scene is saved. So a further copy looks.
static bool isSaved()
{
    const pid_t observer = fork();
    if (observer == 0) {
        alarm(COMPARE_LIMIT);
        _exit(vn_hasUnsavedWork() ? 1 : 0);
    }
    int status = -1;
    while (observer > 0 && waitpid(observer, &status, 0) < 0 && errno == EINTR)
        ;
    return observer > 0 && WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

static bool isFault()
{
    return std::find(std::begin(vn_faults), std::end(vn_faults), vn_fatalSignal) != std::end(vn_faults);
}

static time_t deadline; // of a save in all places

static time_t secondsOf(clockid_t clock)
{
    timespec now;
    clock_gettime(clock, &now);
    return now.tv_sec;
}

// Whoever hangs for his place, as on the disk of a computer that is gone, computes nothing meanwhile, and is ended by an alarm. That
// has no handler: such a disk keeps its callers from all signals but those that kill.
static void postponeAlarm(int)
{
    const time_t left = deadline - secondsOf(CLOCK_MONOTONIC);
    if (left > 0)
        alarm(unsigned(std::min<time_t>(left, STILL_LIMIT)));
}

static void limitStandstill()
{
    alarm(1); // at least
    postponeAlarm(0);
    constexpr timeval often = {0, 100000}; // of computing
    constexpr itimerval computing = {often, often};
    signal(SIGPROF, postponeAlarm);
    setitimer(ITIMER_PROF, &computing, nullptr);
}

// In the copy, which has one thread, no windows, and no way back into them. It notes itself where the scene is: the process may
// be gone by then.
[[noreturn]] static void saveAndExit(const std::string &place)
{
    limitStandstill();
    for (const int number : vn_faults)
        signal(number, SIG_DFL);
    for (const int number : vn_requestsToEnd)
        signal(number, SIG_IGN);
    umask(077); // the directory is open to everybody
    VN_standaloneRenderer = 1;
    VN_tellsProgress = 0;
    vn_emergencySavingNow = 1;
    VN_threadStorageInit(application);
    if (!vn_paintIsUnsaved() && (!hasObjects() || isSaved()))
        _exit(NEEDLESS);

    VN_DbInfo backup;
    VN_dbInfoInit(&backup);
    backup.path = stringCopy(place.c_str());
    if (VN_dbCreateExtDatabase(&backup) && vn_paintClipsRescue(place + "/PICTURES") &&
        VN_dbSaveScene(&backup, vn_currentDict(), 1, 0, nullptr, 0)) {
        noteRescue(place);
        _exit(SAVED);
    }
    VN_dbDeleteExtDatabase(place.c_str());
    _exit(FAILED);
}

static Outcome saveByCopy(const std::string &place)
{
    signal(SIGCHLD, SIG_DFL);
    alarm(LEAVE_LIMIT); // the copy isn't made while somebody has locked the memory
    const pid_t copy = fork();
    if (copy == 0)
        saveAndExit(place);
    alarm(0);
    int status = -1;
    while (copy > 0 && waitpid(copy, &status, 0) < 0 && errno == EINTR)
        ;
    const int end = copy > 0 && WIFEXITED(status) ? WEXITSTATUS(status) : FAILED;
    return end == SAVED || end == NEEDLESS ? Outcome(end) : FAILED;
}

// Beside this thread
static bool mainGoesOn()
{
    return gettid() != getpid();
}

// *database: where the scene is. A copy may also hang for its place, as on the disk of a computer that is gone.
static Outcome saveSomewhere(const std::string **database)
{
    Outcome outcome = FAILED;
    deadline = secondsOf(CLOCK_MONOTONIC) + SAVE_LIMIT;
    for (const std::string &place : places) {
        *database = &place;
        outcome = saveByCopy(place);
        if (outcome != FAILED)
            break;
        if (mainGoesOn()) // the scene may have been in parts
            sleep(1);
    }
    return outcome;
}

// A person who closes the session waits for no question, and one whose windows hang can't answer.
static bool canAsk()
{
    return isFault() && gl::isFree() && gl::inputPossible();
}

static void tellUser(Outcome outcome, const std::string &database)
{
    if (outcome == SAVED)
        fprintf(stderr, "|------- The scene was saved in %s\n", database.c_str());
    else if (outcome == FAILED)
        fprintf(stderr, "|------- The scene could not be saved\n");
    if (!canAsk())
        return;

    static constexpr const char *lines[][2] = {{"The scene was saved:", "the next start offers to load it."},
                                               {"The scene could not be saved.", " "},
                                               {"Nothing of the scene was unsaved.", " "}};
    VN_dialogRequest("Lumacast met a fault and has to end.", lines[outcome][0], lines[outcome][1], "OK");
    if (!commandWords.empty() &&
        VN_systemWarning("Start again with this command?", commandLine.c_str(), " ") == 1)
        startAgain();
}

// Whoever meets a fault while he allocates has locked the memory himself, and would wait for it for ever. So nobody locks it any
// more, which goes well as long as one thread works.
static void workAlone()
{
    if (!hasOneThread)
        return;
    cpu_set_t core;
    CPU_ZERO(&core);
    CPU_SET(sched_getcpu(), &core);
    sched_setaffinity(0, sizeof core, &core);
    *hasOneThread = 1;
}

// The main thread would meet what is taken down now.
static void stopMain()
{
    signal(SIGUSR1, [](int) {
        for (;;)
            pause();
    });
    tgkill(getpid(), getpid(), SIGUSR1);
}

[[noreturn]] static void saveAndLeave()
{
    pid_t first = 0;
    const pid_t self = gettid();
    if (!saver.compare_exchange_strong(first, self)) {
        if (first == self)
            _exit(3); // a fault while the user was told
        for (;;)
            pause();
    }

    if (isFault())
        workAlone();
    const std::string *database = nullptr;
    const Outcome outcome = saveSomewhere(&database);
    for (const int number : vn_requestsToEnd)
        signal(number, SIG_DFL); // whatever the user is told now
    if (mainGoesOn())
        stopMain();
    tellUser(outcome, *database);

    alarm(LEAVE_LIMIT);
    if (gl::isFree())
        VN_vantCleanup(1);
    ChildProcess::stopAll();
    if (vn_fatalSignal) {
        signal(vn_fatalSignal, SIG_DFL);
        raise(vn_fatalSignal); // whoever started the program sees how it ended
    }
    _exit(1);
}

VN_CrashFunction VN_emergencySaveFunc()
{
    return enabled ? saveAndLeave : nullptr;
}
