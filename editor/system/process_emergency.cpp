// The emergency save. Memory can be damaged and locks can be held, so a copy of the process saves the scene: if the
// copy crashes or hangs, this process still ends.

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

// Limits in seconds: for the save in all places together, and for a save that doesn't progress. An alarm ends a process
// that hangs.
static constexpr int SAVE_LIMIT = 600, STILL_LIMIT = 150, COMPARE_LIMIT = 10, LEAVE_LIMIT = 20;

static bool enabled = false;
static std::atomic<pid_t> saver = 0; // the thread that has crashed; others can meet the same damage
static const VN_ProcData *application = nullptr; // of the main thread, with the scene that the user sees
static std::vector<std::string> folders; // databases in which the scene can be saved, the preferred one first
static char *hasOneThread = nullptr;    // the memory functions only use locks if it is 0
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

// Returns false if the user has switched the save off. A value that isn't a directory means the default one.
static bool findWantedDirectory(std::string *directory)
{
    const char *wanted = getenv("VN_EMERGENCY_SAVE");
    if (wanted && (!strcmp(wanted, "0") || !strcasecmp(wanted, "off")))
        return false;

    *directory = temporaryDirectory();
    char realPath[PATH_MAX];
    struct stat info;
    if (wanted && strcmp(wanted, "1") && strcasecmp(wanted, "on") && realpath(wanted, realPath) &&
        stat(realPath, &info) == 0 && S_ISDIR(info.st_mode) && access(realPath, W_OK) == 0)
        *directory = realPath;
    return true;
}

void VN_setupEmergencySave(int enable)
{
    std::string wanted;
    enabled = enable && !VN_standaloneRenderer && findWantedDirectory(&wanted);
    folders.clear();
    if (!enabled)
        return;

    application = VN_procData;
    // The name is unique, and the database is only made when it is needed. Other places are listed in case the
    // directory is deleted or its disk is full by then.
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    const std::string name = "/vnKO-" + std::to_string(getpid()) + "-" + std::to_string(now.tv_nsec);
    for (std::string directory :
         {wanted, std::string("/var/tmp"), std::string("/tmp"), std::string(VN_homedir)}) {
        while (directory.size() > 1 && directory.back() == '/')
            directory.pop_back();
        if (std::find(folders.begin(), folders.end(), directory + name) == folders.end())
            folders.push_back(directory + name);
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

// Starts the program again after a delay, when this process has released display and locks.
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

// ---- Notes for the next start ----

namespace
{
struct Note {
    std::string path, database, machine; // machine: empty in older notes
};
} // namespace

// Several machines can share a home directory, but not their temporary files. Names like "localhost" aren't unique, so
// the machine's id is added.
static std::string thisMachine()
{
    char name[256] = "";
    gethostname(name, sizeof name - 1);
    std::string id;
    std::getline(std::ifstream("/etc/machine-id"), id);
    return std::string(name) + " " + id;
}

// Several sessions can end at the same time, for instance when their display is lost: each writes its own note. Notes
// are in the home directory or, if that is full, in the temporary one.
static std::vector<std::string> notePaths()
{
    constexpr int mostSessions = 99;
    std::vector<std::string> paths;
    for (const std::string &folder : {std::string(VN_homedir), temporaryDirectory()})
        for (int number = 1; number <= mostSessions; ++number)
            paths.push_back(folder + "/.vnCrashLog" + (number > 1 ? std::to_string(number) : ""));
    return paths;
}

// If this user has no such note, its database is empty.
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
        else if (number == 5) // behind the date and two constant lines
            note.machine = line;
    return note;
}

// Returns whether the note is for another machine, whose database isn't accessible here.
static bool isOfferedElsewhere(const Note &note)
{
    return !note.machine.empty() && note.machine != thisMachine() && access(note.database.c_str(), F_OK) != 0;
}

static Note offeredNote;                       // the note about which the user is asked
static std::set<std::string> forgotten; // databases; needed if a note can't be deleted

char *VN_lastCrashLog(int remove)
{
    if (remove) {
        // Another session may have replaced the note meanwhile.
        if (readNote(offeredNote.path).database == offeredNote.database)
            unlink(offeredNote.path.c_str());
        forgotten.insert(offeredNote.database);
        return nullptr;
    }

    for (const std::string &path : notePaths()) {
        Note note = readNote(path);
        if (note.database.empty() || forgotten.contains(note.database) || isOfferedElsewhere(note))
            continue;
        offeredNote = std::move(note);
        return strdup(offeredNote.database.c_str());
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

// If notes of other machines take all names, deletes the oldest one.
static void makeRoom(const std::vector<std::string> &paths)
{
    std::string oldest;
    timespec oldestTime = {};
    for (const std::string &path : paths) {
        struct stat info;
        if (lstat(path.c_str(), &info) != 0)
            return; // a name is free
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

namespace
{
enum Outcome : int { SAVED, FAILED, NEEDLESS }; // also exit codes of the copy of the process
}

static bool hasObjects()
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (vn_kindOfNode(node->type) != VN_CHAP_CAMERAS)
            return true;
    return false;
}

// Returns whether there is nothing to save. Damaged memory can crash the comparison, so another copy of the process
// does it; if that fails, the scene is saved.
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

static time_t deadline; // for the save in all places

static time_t secondsOf(clockid_t clock)
{
    timespec now;
    clock_gettime(clock, &now);
    return now.tv_sec;
}

// Postpones the alarm as long as the process computes. A process that waits for a dead network disk doesn't compute, so
// the alarm ends it. The alarm has no handler, as such a process only reacts to signals that kill it.
static void postponeAlarm(int)
{
    const time_t left = deadline - secondsOf(CLOCK_MONOTONIC);
    if (left > 0)
        alarm(unsigned(std::min<time_t>(left, STILL_LIMIT)));
}

static void limitStandstill()
{
    alarm(1); // in case the deadline has passed
    postponeAlarm(0);
    constexpr timeval often = {0, 100000}; // of computing time
    constexpr itimerval computing = {often, often};
    signal(SIGPROF, postponeAlarm);
    setitimer(ITIMER_PROF, &computing, nullptr);
}

// Runs in the copy of the process, which has a single thread and must not use the windows. It writes the note itself,
// as the original process may have ended by then.
[[noreturn]] static void saveAndExit(const std::string &folder)
{
    limitStandstill();
    for (const int number : vn_faults)
        signal(number, SIG_DFL);
    for (const int number : vn_requestsToEnd)
        signal(number, SIG_IGN);
    umask(077); // all users can write to the directory
    VN_standaloneRenderer = 1;
    VN_tellsProgress = 0;
    vn_emergencySavingNow = 1;
    VN_threadStorageInit(application);
    if (!vn_paintIsUnsaved() && (!hasObjects() || isSaved()))
        _exit(NEEDLESS);

    VN_DbInfo backup;
    VN_dbInfoInit(&backup);
    backup.path = stringCopy(folder.c_str());
    if (VN_dbCreateExtDatabase(&backup) && vn_paintClipsRescue(folder + "/PICTURES") &&
        VN_dbSaveScene(&backup, vn_currentDict(), /*backup=*/1, /*selectedOnly=*/0, nullptr,
                       /*noNameCheck=*/0)) {
        noteRescue(folder);
        _exit(SAVED);
    }
    VN_dbDeleteExtDatabase(folder.c_str());
    _exit(FAILED);
}

static Outcome saveByCopy(const std::string &folder)
{
    signal(SIGCHLD, SIG_DFL);
    alarm(LEAVE_LIMIT); // fork() can hang if a thread has locked the memory
    const pid_t copy = fork();
    if (copy == 0)
        saveAndExit(folder);
    alarm(0);
    int status = -1;
    while (copy > 0 && waitpid(copy, &status, 0) < 0 && errno == EINTR)
        ;
    const int end = copy > 0 && WIFEXITED(status) ? WEXITSTATUS(status) : FAILED;
    return end == SAVED || end == NEEDLESS ? Outcome(end) : FAILED;
}

// Returns whether this isn't the main thread, which then continues meanwhile.
static bool mainGoesOn()
{
    return gettid() != getpid();
}

// Tries all places, as a copy can also hang, for instance on a dead network disk. *database: where the scene was saved
static Outcome saveSomewhere(const std::string **database)
{
    Outcome outcome = FAILED;
    deadline = secondsOf(CLOCK_MONOTONIC) + SAVE_LIMIT;
    for (const std::string &folder : folders) {
        *database = &folder;
        outcome = saveByCopy(folder);
        if (outcome != FAILED)
            break;
        if (mainGoesOn()) // the main thread may have been changing the scene
            sleep(1);
    }
    return outcome;
}

// Only asks after faults: a user who closes the session doesn't expect questions, and one whose windows hang can't
// answer.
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

// A fault during an allocation leaves the memory locked by this thread, which would then wait for itself. So locking is
// switched off, which is safe as long as only one thread runs: the process is limited to one core.
static void disableLocks()
{
    if (!hasOneThread)
        return;
    cpu_set_t core;
    CPU_ZERO(&core);
    CPU_SET(sched_getcpu(), &core);
    sched_setaffinity(0, sizeof core, &core);
    *hasOneThread = 1;
}

// Stops the main thread, as it would use what is released now.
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
            _exit(3); // a fault while the user was informed
        for (;;)
            pause();
    }

    if (isFault())
        disableLocks();
    const std::string *database = nullptr;
    const Outcome outcome = saveSomewhere(&database);
    for (const int number : vn_requestsToEnd)
        signal(number, SIG_DFL); // the user can end the process from now on
    if (mainGoesOn())
        stopMain();
    tellUser(outcome, *database);

    alarm(LEAVE_LIMIT);
    if (gl::isFree())
        VN_vantCleanup(/*abnormal=*/1);
    ChildProcess::stopAll();
    if (vn_fatalSignal) {
        signal(vn_fatalSignal, SIG_DFL);
        raise(vn_fatalSignal); // so that the parent process sees the cause
    }
    _exit(1);
}

VN_CrashFunction VN_emergencySaveFunc()
{
    return enabled ? saveAndLeave : nullptr;
}
