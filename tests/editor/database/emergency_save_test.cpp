#include <dlfcn.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <iterator>
#include <set>
#include <thread>
#include <utility>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/model/unsaved.h"
#include "editor/system/emergency.h"
#include "tests/database/saved_scene.h"

namespace
{

class EmergencySave : public SavedScene
{
  protected:
    void SetUp() override
    {
        SavedScene::SetUp();
        location = folder.string();
        home = std::exchange(VN_homedir, location.data());
        setenv("VN_EMERGENCY_SAVE", (location + "/").c_str(), 1);
    }

    void TearDown() override
    {
        unsetenv("VN_EMERGENCY_SAVE");
        VN_homedir = home;
        SavedScene::TearDown();
    }

    // Runs an application that is ended by `end` and returns the signal seen by its parent. `meanwhile` must not run in
    // a thread of this process: if a thread allocates during the fork, the child inherits a locked heap.
    static int endOf(
        void (*end)(), const std::function<void()> &meanwhile = [] {})
    {
        const pid_t application = fork();
        if (application == 0) {
            if (!freopen("/dev/null", "w", stderr))
                _exit(0);
            VN_standaloneRenderer = 0;
            VN_setupEmergencySave(1);
            VN_signalInit(0);
            end();
            for (;;) // after a termination request, saving goes on in another thread
                pause();
        }
        meanwhile();
        int status = 0;
        waitpid(application, &status, 0);
        return WIFSIGNALED(status) ? WTERMSIG(status) : 0;
    }

    std::string location;
    char *home = nullptr;
};

// What VN_lastCrashLog does with the file that notes the last crash
enum { FIND, FORGET };

// An endless recursion that compilers can't recognize
int sink(int depth)
{
    static int (*volatile deeper)(int) = sink;
    volatile char room[1000];
    room[depth % 1000] = 1;
    return deeper(depth + 1) + room[depth % 7];
}

void throwUnseen()
{
    throw 1;
}

// free() notices the damage while it holds the lock of the heap.
void damageMemory()
{
    constexpr size_t size = 5000, distance = 5008; // of neighbours
    char *pieces[1000];
    for (char *&piece : pieces)
        piece = static_cast<char *>(malloc(size));
    for (int i = 1; i < 1000; ++i)
        if (pieces[i] == pieces[i - 1] + distance) {
            pieces[i][-int(sizeof(size_t))] = 1;
            free(pieces[i - 1]);
        }
}

// Allocates all the time, so that the heap is locked most of the time when the signal arrives.
void allocateOn()
{
    std::thread([] {
        usleep(10000);
        kill(getpid(), SIGTERM);
    }).detach();
    static void *pieces[5000];
    for (;;)
        for (void *&piece : pieces) {
            free(piece);
            piece = malloc(size_t(1000 + rand() % 9000));
        }
}

// Closes the other end of stderr, as if the terminal had been closed or a remote connection lost.
void speakToNobody()
{
    int ends[2];
    if (pipe(ends) == 0 && dup2(ends[1], STDERR_FILENO) >= 0)
        close(ends[0]);
    fputs("the display is lost\n", stderr);
    raise(SIGTERM);
}

TEST_F(EmergencySave, LeavesACopyThatLoadsHoweverTheProcessEnds)
{
    const struct {
        const char *how;
        void (*end)();
        int signal;
    } ends[] = {
        {"a fault", [] { *static_cast<volatile int *>(nullptr) = 1; }, SIGSEGV},
        {"no stack left", [] { sink(0); }, SIGSEGV},
        {"an exception that nobody catches", []() noexcept { throwUnseen(); }, SIGABRT},
        {"the session is closed", [] { raise(SIGTERM); }, SIGTERM},
        {"its terminal is closed", [] { raise(SIGHUP), raise(SIGHUP); }, SIGHUP},
        {"nobody reads its messages any more", speakToNobody, SIGTERM},
        {"the session is closed while the program works", allocateOn, SIGTERM},
        {"memory is damaged", damageMemory, SIGABRT},
    };
    // The sanitizers have their own heap, whose locks are inherited by the forked process.
    const bool isSanitized = dlsym(RTLD_DEFAULT, "__asan_init");
    for (const auto &given : ends) {
        if (isSanitized && (given.end == damageMemory || given.end == allocateOn))
            continue;
        show("wheel", show("car"));
        nameScene("town");
        vn_noteUnsavedWork();
        EXPECT_EQ(given.signal, endOf(given.end)) << given.how;

        char *saved = VN_lastCrashLog(FIND);
        ASSERT_NE(nullptr, saved) << given.how;
        EXPECT_EQ(0u, std::string(saved).find(location + "/vnKO-"));
        VN_DbInfo *copy = VN_dbDirAddDatabase(&VN_dbdir, strdup("copy"), saved);
        VN_dbDatabaseListChapters(dict, copy, /*quiet=*/1);
        clearScene();
        EXPECT_EQ(1, load(copy, "town.1-0")) << given.how;
        ASSERT_EQ(1u, models.size()) << given.how;
        EXPECT_STREQ("wheel", models[0]->son->name);

        VN_lastCrashLog(FORGET);
        EXPECT_EQ(nullptr, VN_lastCrashLog(FIND));
        clearScene();
    }
}

// Returns the child processes of a process.
static std::vector<pid_t> childrenOf(pid_t process)
{
    const std::string id = std::to_string(process);
    std::ifstream file("/proc/" + id + "/task/" + id + "/children");
    return {std::istream_iterator<pid_t>(file), {}};
}

static bool hasHandler(pid_t process, int signal)
{
    std::ifstream file("/proc/" + std::to_string(process) + "/status");
    for (std::string line; std::getline(file, line);)
        if (line.starts_with("SigCgt:"))
            return std::stoull(line.substr(7), nullptr, 16) >> (signal - 1) & 1;
    return false;
}

// TMPDIR can be missing in batch jobs, files can be deleted by others, and the system kills processes that need too
// much memory.
TEST_F(EmergencySave, FindsAnotherPlaceWhenTheWantedOneFails)
{
    const std::filesystem::path wanted = folder / "wanted";
    const auto hasWritten = [&](const char *chapter, const char *kind) {
        std::error_code none;
        for (const auto &database : std::filesystem::directory_iterator(wanted, none))
            for (const auto &file : std::filesystem::directory_iterator(database.path() / chapter, none))
                if (file.path().extension() == kind)
                    return true;
        return false;
    };
    const auto endCopy = [](int signal) {
        for (const pid_t application : childrenOf(getpid()))
            for (const pid_t copy : childrenOf(application)) {
                EXPECT_FALSE(hasHandler(copy, signal))
                    << "none is called while a disk that is gone is awaited";
                kill(copy, signal);
            }
    };
    const std::pair<const char *, std::function<void()>> losses[] = {
        {"gone before", [] {}},
        {"lost while it saves", [&] { std::filesystem::rename(wanted, folder / "elsewhere"); }},
        {"the copy is killed while it saves", [&] { endCopy(SIGKILL); }},
        {"the copy hangs until its limit", [&] { endCopy(SIGALRM); }},
    };
    unsetenv("VN_EMERGENCY_SAVE");
    const std::string former = getenv("TMPDIR") ? getenv("TMPDIR") : "";
    setenv("TMPDIR", wanted.c_str(), 1);
    for (int i = 0; i < 500; ++i)
        show(("car" + std::to_string(i)).c_str());
    nameScene("town");
    vn_noteUnsavedWork();

    for (const auto &[how, lose] : losses) {
        SCOPED_TRACE(how);
        const bool isThere = &lose != &losses[0].second;
        bool isLate = false; // busy machine: the scene was already written
        const auto loseOnceBegun = [&] {
            for (int i = 0; isThere && i < 100000 && !hasWritten("MODELS", ".hrc"); ++i)
                usleep(100);
            isLate = hasWritten("SCENES", ".dsc");
            lose();
        };
        do {
            if (char *late = isLate ? VN_lastCrashLog(FIND) : nullptr) {
                std::filesystem::remove_all(late);
                free(late);
                VN_lastCrashLog(FORGET);
            }
            for (const char *left : {"wanted", "elsewhere"})
                std::filesystem::remove_all(folder / left);
            if (isThere)
                std::filesystem::create_directories(wanted);
            EXPECT_EQ(endOf([] { raise(SIGSEGV); }, loseOnceBegun), SIGSEGV);
        } while (isLate);

        char *saved = VN_lastCrashLog(FIND);
        ASSERT_NE(saved, nullptr);
        EXPECT_EQ(std::string(saved).find("/var/tmp/vnKO-"), 0u) << saved;
        int models = 0;
        for (const auto &file : std::filesystem::directory_iterator(std::string(saved) + "/MODELS"))
            models += file.path().extension() == ".hrc";
        EXPECT_EQ(models, 500);
        EXPECT_TRUE(VN_dbDescriptionIsWhole((std::string(saved) + "/SCENES/town.1-0.dsc").c_str()));
        std::filesystem::remove_all(saved);
        free(saved);
        VN_lastCrashLog(FORGET);
    }
    former.empty() ? unsetenv("TMPDIR") : setenv("TMPDIR", former.c_str(), 1);
}

// As if several sessions lost the same display
TEST_F(EmergencySave, OffersTheSceneOfEachSession)
{
    show("car");
    nameScene("town");
    vn_noteUnsavedWork();
    for (int session = 0; session < 3; ++session)
        EXPECT_EQ(SIGTERM, endOf([] { raise(SIGTERM); }));
    std::string gone = location + "/gone";
    char *const former = std::exchange(VN_homedir, gone.data());
    EXPECT_EQ(SIGTERM, endOf([] { raise(SIGTERM); })) << "nothing can be written at home";
    VN_homedir = former;

    std::set<std::string> offered;
    while (char *saved = VN_lastCrashLog(FIND)) {
        EXPECT_TRUE(VN_dbDescriptionIsWhole((std::string(saved) + "/SCENES/town.1-0.dsc").c_str()));
        offered.insert(saved);
        free(saved);
        VN_lastCrashLog(FORGET);
    }
    EXPECT_EQ(offered.size(), 4u);
}

// A home folder can be shared by several machines, and several editors can ask about the same scene.
TEST_F(EmergencySave, ForgetsANoteOnlyOnceItsSceneWasAnswered)
{
    const auto write = [&](const std::string &path, const std::string &database, const char *machine) {
        std::ofstream(path) << database << "\ndate\nLast VN|3D blammo\nHello Mum !\n" << machine << "\n";
    };
    const std::string here = folder / "here", first = folder / ".vnCrashLog", second = first + "2";
    std::filesystem::create_directory(here);
    const auto offered = [] {
        char *const database = VN_lastCrashLog(FIND);
        const std::string answer = database ? std::filesystem::path(database).filename().string() : "";
        free(database);
        return answer;
    };

    write(first, "/nowhere/a", "");
    EXPECT_EQ(offered(), "a");
    write(first, "/nowhere/b", ""); // another editor has answered, and crashed itself
    VN_lastCrashLog(FORGET);
    EXPECT_EQ(offered(), "b") << "replaced";
    VN_lastCrashLog(FORGET);
    EXPECT_FALSE(std::filesystem::exists(first));

    write(first, "/nowhere/c", "elsewhere 1");
    write(second, here, "elsewhere 1");
    EXPECT_EQ(offered(), "here") << "behind one that can't be reached";
    VN_lastCrashLog(FORGET);
    EXPECT_EQ(offered(), "");
    EXPECT_TRUE(std::filesystem::exists(first));
    EXPECT_FALSE(std::filesystem::exists(second));

    // Notes that can't be deleted must not hide others. Root can delete everything, so the test becomes another user.
    write(first, "/nowhere/d", "");
    write(second, "/nowhere/e", "");
    const pid_t person = fork();
    if (person == 0) {
        constexpr uid_t anna = 70001;
        const bool isRoot = geteuid() == 0;
        for (const std::string &note : {first, second})
            if (isRoot && chown(note.c_str(), anna, anna) != 0)
                _exit(2);
        std::string home = ".";
        VN_homedir = home.data();
        if (chdir(location.c_str()) != 0 || chmod(".", 0555) != 0 ||
            (isRoot && setresuid(anna, anna, anna) != 0))
            _exit(3);
        std::string names;
        for (std::string name; name = offered(), !name.empty(); VN_lastCrashLog(FORGET))
            names += name;
        _exit(names == "de" && std::filesystem::exists(".vnCrashLog") ? 0 : 4);
    }
    int status = 0;
    waitpid(person, &status, 0);
    EXPECT_EQ(status, 0);
}

// The first names are taken by notes of machines that are gone.
TEST_F(EmergencySave, FindsRoomForItsNote)
{
    const std::string former = getenv("TMPDIR") ? getenv("TMPDIR") : "";
    setenv("TMPDIR", location.c_str(), 1);
    for (int i = 1; i < 100; ++i)
        std::ofstream(folder / (".vnCrashLog" + (i > 1 ? std::to_string(i) : "")))
            << "/nowhere\ndate\nLast VN|3D blammo\nHello Mum !\nelsewhere 1\n";
    show("car");
    vn_noteUnsavedWork();
    EXPECT_EQ(SIGTERM, endOf([] { raise(SIGTERM); }));
    char *const saved = VN_lastCrashLog(FIND);
    EXPECT_NE(nullptr, saved);
    free(saved);
    VN_lastCrashLog(FORGET);
    former.empty() ? unsetenv("TMPDIR") : setenv("TMPDIR", former.c_str(), 1);
}

TEST_F(EmergencySave, OffersNoSceneThatIsEmptyOrSaved)
{
    vn_noteUnsavedWork();
    EXPECT_EQ(SIGTERM, endOf([] { raise(SIGTERM); }));
    EXPECT_EQ(nullptr, VN_lastCrashLog(FIND));

    show("car");
    vn_noteAllSaved();
    EXPECT_EQ(SIGTERM, endOf([] { raise(SIGTERM); }));
    EXPECT_EQ(nullptr, VN_lastCrashLog(FIND));
}

// A pose on an animated object isn't marked as a change, and much else has moved since the save.
TEST_F(EmergencySave, RescuesAMerePoseOfAnAnimatedScene)
{
    __VN_Model *car = show("car");
    animate(car, VN_FCV_MODEL_TRANSLATION_X, 9);
    nameScene("town");
    const auto goToFrame = [](int frame) {
        VN_frameCurrent = frame;
        VN_sceneUpdate(VN_frameToSec(frame));
    };
    goToFrame(1);
    vn_noteAllSaved();
    goToFrame(20);
    EXPECT_EQ(SIGTERM, endOf([] { raise(SIGTERM); }));
    EXPECT_EQ(nullptr, VN_lastCrashLog(FIND)) << "it was only played";

    car->vrot.y = 1;
    goToFrame(21);
    EXPECT_EQ(SIGTERM, endOf([] { raise(SIGTERM); }));
    char *saved = VN_lastCrashLog(FIND);
    ASSERT_NE(nullptr, saved);
    VN_DbInfo *copy = VN_dbDirAddDatabase(&VN_dbdir, strdup("copy"), saved);
    VN_dbDatabaseListChapters(dict, copy, /*quiet=*/1);
    clearScene();
    ASSERT_EQ(1, load(copy, "town.1-0"));
    EXPECT_EQ(1, models.at(0)->vrot.y);
    VN_lastCrashLog(FORGET);
}

// Hosts have signal handlers of their own, and their users may not want emergency saves.
TEST_F(EmergencySave, StaysAwayUnlessItIsWanted)
{
    struct sigaction before, after;
    sigaction(SIGSEGV, nullptr, &before);
    VN_setupEmergencySave(1);
    VN_signalInit(0);
    sigaction(SIGSEGV, nullptr, &after);
    EXPECT_EQ(before.sa_handler, after.sa_handler);
    EXPECT_EQ(0, VN_emergencySaveEnabled());

    VN_standaloneRenderer = 0;
    for (const char *off : {"0", "oFF"}) {
        setenv("VN_EMERGENCY_SAVE", off, 1);
        VN_setupEmergencySave(1);
        EXPECT_EQ(nullptr, VN_emergencySaveFunc()) << off;
    }
    VN_standaloneRenderer = 1;
}

} // namespace
