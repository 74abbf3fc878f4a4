// The host program as its user sees it: exit statuses and messages.

#include <gtest/gtest.h>

#include <errno.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <stddef.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <set>
#include <utility>

#include "core/picture/picture.h"
#include "core/picture/png.h"
#include "core/system/latin.h"
#include "tests/host/program.h"

// Each case is one run of the program in a folder of broken files, and it must match in three
// ways: the exit status, a piece of the message, and the length of the message, which is one line
// for each failure. A new message therefore has to fit on one line, or the case fails even with
// the right words.
TEST_F(HostProgram, SaysWhatIsWrong)
{
    // Empty scene files are enough here, as the messages are about finding a scene or about its
    // damage. Versions 2-0 and 10-0 of shot show that versions compare as numbers: as text, "10-0"
    // would sort before "2-0", but the case "db shot" has to name shot.10-0. The scene shots
    // begins with the same letters and must stay a scene of its own. The scene in the folder day
    // has to be found as noon and as day/noon.
    std::filesystem::create_directories(folder + "/db/SCENES/day");
    for (const char *file : {"shot.2-0.dsc", "shot.10-0.dsc", "shots.1-0.dsc", "day/noon.1-0.dsc"})
        std::ofstream(folder + "/db/SCENES/" + file);
    std::filesystem::create_directories(folder + "/Bänke/SCENES");
    std::ofstream(folder + "/Bänke/SCENES/grün.1-0.dsc");
    std::ofstream(folder + "/picture.png") << "PNG";
    // A PNG begins with 8 bytes of signature and 25 of header. Cut to 50 bytes, the file is still
    // recognized as a PNG, and reading fails later, in the data. That gives another message than
    // picture.png, which holds just three letters and so has no known format.
    const std::vector<uint32_t> pixels(1000, 0x12345678);
    ASSERT_TRUE(writePng((folder + "/cut.png").c_str(), 100, 10, pixels.data()));
    std::filesystem::resize_file(folder + "/cut.png", 50);
    std::ofstream(folder + "/empty.obj");
    // The target is relative to the folder of the link, so the link leads to itself.
    std::filesystem::create_symlink("loop", folder + "/loop"); // can't be opened, not even by root
    // The content would be a valid line of an .obj file. The refusal has to come from the ending
    // alone.
    std::ofstream(folder + "/chair.fbx") << "v 0 0 0";

    // In this table, status 2 goes with a command line that has to be written differently, and
    // status 1 with names that are well formed but lead to something absent, damaged or of the
    // wrong kind.
    const struct {
        // A shell splits this text, so quotes work as they do for a user: '' is an empty argument,
        // and 'my db/SCENES/day/noon.1-0.dsc' is one argument with a space in it.
        const char *arguments;
        int status;
        // Any part of the output will do. Where the text ends in \n, nothing may follow it on the
        // line, which checks the advice at the end of the message exactly, such as the quotes
        // around 'my db'.
        const char *sentence;
    } cases[] = {
        {"--help", 0, "lumahost --frames 1-48 --size 1280x720"},
        {"", 2, "Name a database and a scene, or a project."},
        {"--frames x db shot", 2, "--frames takes a frame like 12 or"},
        {"--frames 9-1 db shot", 2, "--frames 9-1 ends before it begins."},
        {"--frames 40000 db shot", 2, "--frames takes numbers from -32768 to 32767, not \"40000\"."},
        {"--frames 99999999999 db shot", 2, "--frames takes numbers from"},
        {"--size=100 db shot", 2, "--size takes"},
        {"--size 20000x20000 db shot", 2, "is too large"},
        {"--colour db shot", 2, "There is no option --colour."},
        {"--sise=8x8 db shot", 2, "There is no option --sise, but --size."},
        {"--antialiasing 3 db shot", 2, "There is no option --antialiasing, but --antialias."},
        {"--pic=1 db shot", 2, "--pic takes no value."},
        {"--frames 1 -- -db shot", 1, "There is no scene database in -db."},
        {"--convert -- none.png -other.tga", 1, "The picture none.png can't be read"},
        {"db shot --frames", 2, "--frames wants a value."},
        {"--input ball= db shot", 2, "--input wants a file."},
        {"--frames none --save= db shot", 2, "--save wants a file."},
        {"--set _noiseAmount= db shot", 2, "--set wants a value."},
        {"--output '' db shot", 2, "--output wants a folder or a file."},
        {"--output shot.jpg db shot", 2, "Frames are written as PNG pictures, not as .jpg"},
        {"--output films/shot_####.TIF db shot", 2, "Frames are written as PNG pictures, not as .tif"},
        {"--output shot_%04d.png db shot", 2, "the frame number by ####, not by %04d."},
        {"'' shot", 2, "Name a database and a scene, or a project."},
        {"--convert '' other.png", 2, "--convert takes two files, or"},
        {"nothing shot", 1, "There is no scene database in nothing."},
        {"db sho", 1, "There is no scene sho in db. It has day/noon, shot, shots."},
        {"db", 2, "Name a scene of db, too. It has day/noon, shot, shots."},
        {"db shot", 1, "The scene file db/SCENES/shot.10-0.dsc is damaged."},
        {"db noon", 1, "The scene file db/SCENES/day/noon.1-0.dsc is damaged."},
        {"db day/noon", 1, "The scene file db/SCENES/day/noon.1-0.dsc is damaged."},
        {"db day/shot", 1, "There is no scene day/shot in db."},
        {"--project picture.png", 1, "picture.png is no project."},
        {"--convert picture.png", 2, "--convert takes two files, or"},
        {"--convert picture.png other.tga --size 8x8", 2, "--convert can't be combined with --size."},
        {"--convert picture.png other.tga", 1, "picture.png has no format that is known here: als, art,"},
        {"--convert cut.png other.tga", 1, "The picture cut.png is damaged: Read Error."},
        {"--convert none.png other.tga", 1, "The picture none.png can't be read: No such file or directory."},
        {"--project none", 1, "The project none can't be read: No such file or directory."},
        {"--convert chair.fbx db", 1, "Models are read from .obj, .pol and .mov files, not from chair.fbx."},
        {"--convert db shot", 2, "Name the file for the models, too: --convert db shot models.obj"},
        {"--convert loop new", 1, "Models are read from .obj, .pol and .mov files, not from loop."},
        {"--convert chair.fbx new", 1, "Models are read from .obj,"},
        {"--convert empty.obj new", 1, "lumahost: The model empty.obj can't be read: Nothing to convert.\n"},
        {"--convert empty.obj picture.png", 1,
         "lumahost: The database picture.png can't be opened or made: something"},
        {"--convert a b c d", 2, "One name is too many: \"d\"."},
        {"db my shot", 2, "One name is too many: \"shot\"."},
        {"--project none db shot", 2, "A project names its scene itself: leave out db, or --project."},
        {"db/SCENES/shot.2-0.dsc", 2, "in place of the scene's file: db shot.2-0\n"},
        {"'my db/SCENES/day/noon.1-0.dsc' noon", 2, "file: 'my db' day/noon.1-0\n"},
        {"db db/SCENES/day/noon.1-0.dsc", 2, "file: db day/noon.1-0\n"},
        {"--convert db/SCENES/shot.2-0.dsc shot.obj", 2, "file: db shot.2-0\n"},
        {"db shot.3-0", 1, "There is no version shot.3-0 in db. It has shot.10-0, shot.2-0."},
        {"db noon.2-0", 1, "There is no version noon.2-0 in db. It has day/noon.1-0."},
        {"Bänke grün.2-0", 1, "There is no version grün.2-0 in Bänke. It has grün.1-0."},
        {"--output - db shot", 2, "--output takes no name like -:"},
        {"--output shots/-a db shot", 2, "--output takes no name like -a:"},
    };
    // The cases use relative names, so that the messages can be compared without the path of the
    // temporary folder. The old folder has to come back at the end, since other tests open files
    // such as tests/picture/foreign/mapped.tga relative to it. The loop uses EXPECT and no ASSERT,
    // because an ASSERT would return before that.
    const auto start = std::filesystem::current_path();
    std::filesystem::current_path(folder);
    for (const auto &test : cases) {
        SCOPED_TRACE(test.arguments);
        const Outcome outcome = lumahost(test.arguments);
        // A crash can't pass for an error message: lumahost() gives a negative number if a signal
        // ended the program.
        EXPECT_EQ(outcome.status, test.status);
        EXPECT_NE(outcome.output.find(test.sentence), std::string::npos) << outcome.output;
        EXPECT_TRUE(test.status == 0 || std::ranges::count(outcome.output, '\n') == 1) << outcome.output;
    }
    std::filesystem::current_path(start);
}

// Three things are checked with one sample scene: the names of the written frames, the refusal of
// inputs and settings that can't be followed, and a picture that is missing from the database.
TEST_F(HostProgram, NamesPicturesAndInputsAsTheyAreAskedFor)
{
    const std::string database = folder + "/db", pictures = folder + "/pictures";
    std::filesystem::create_directory(database); // the program accepts an empty folder
    ASSERT_EQ(system((built("sample_scene") + " " + database + "/ >/dev/null").c_str()), 0);

    // Frames 9 and 10 differ in their number of digits, which shows the padding. Without a #, a
    // dot and four digits are added. An ending .PNG is replaced, but .2 and .v2 belong to the
    // name. In "#shot_#_left" the last # becomes the number, one digit wide at least, so frame 10
    // still gets both digits. A # in the name of a folder stays.
    const struct {
        const char *output, *first, *last;
    } cases[] = {
        {"", "sample.0009.png", "sample.0010.png"},
        {"still", "still.0009.png", "still.0010.png"},
        {"still.PNG", "still.0009.png", "still.0010.png"},
        {"version1.2", "version1.2.0009.png", "version1.2.0010.png"},
        {"shot.v2", "shot.v2.0009.png", "shot.v2.0010.png"},
        {"shot.####.png", "shot.0009.png", "shot.0010.png"},
        {"#shot_#_left", "#shot_9_left.png", "#shot_10_left.png"},
        {"take#/shot", "take#/shot.0009.png", "take#/shot.0010.png"},
    };
    for (const auto &[output, first, last] : cases) {
        SCOPED_TRACE(output);
        // The first case has an empty output, so the argument ends in a slash: it names a folder,
        // and the files are named after the scene. The folder doesn't exist before any of the
        // runs, so the program has to make it, and take# inside it as well.
        const Outcome outcome = lumahost("--size 32x18 --frames 9-10 --output '" + pictures + "/" + output +
                                         "' " + database + " sample");
        EXPECT_EQ(outcome.status, 0);
        // The whole set is compared, so a file too many, such as a leftover temporary one, fails
        // the test like a missing one. Paths relative to the folder keep the part take#/ in the
        // comparison.
        std::set<std::string> files;
        for (const auto &file : std::filesystem::recursive_directory_iterator(pictures))
            if (file.is_regular_file())
                files.insert(std::filesystem::relative(file, pictures));
        EXPECT_EQ(files, (std::set<std::string>{first, last}));
        EXPECT_NE(outcome.output.find("Pictures: " + pictures + "/" + first + " to "), std::string::npos);
        // Without this, the next case would find these frames in its set, too.
        std::filesystem::remove_all(pictures);
    }

    // The texture foo doesn't exist in the scene. The answer lists those that do, and it has to
    // come although logo.png doesn't exist yet either.
    const Outcome outcome = lumahost("--input foo=logo.png " + database + " sample");
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.output.find("The scene has no texture foo. It has ball, tiles."), std::string::npos)
        << outcome.output;

    // Settings that a render couldn't follow are refused
    const std::pair<std::string, std::string> refused[] = {
        {"--set _frameStep=-1", "_frameStep has to be more than 0."},
        {"--set _shadwo=1", "There is no setting _shadwo, but _shadow."},
        {"--set MotionBlur=1", "There is no setting MotionBlur, but _motionBlurActive, _MRmotionBlurActive."},
        {"--set colour=1", "There is no setting colour. A project"},
        {"--set _outputDir=/tmp", "There is no setting _outputDir"},
        {"--set _shadow=yes", "_shadow takes 0 or 1, not \"yes\"."},
        {"--set _shadow=2", "_shadow takes 0 or 1, not \"2\"."},
        {"--set _filterValue=a", "_filterValue takes a whole number like 2, not \"a\"."},
        {"--set _pixelRatio=1,5", "_pixelRatio takes a number like 1.0, not \"1,5\"."},
        {"--set _antiAliasingActive=1 --set _antiAliasingMethod=0 --set _filterValue=9",
         "_filterValue goes from 2 to 5."},
        {"--set _motionBlurActive=1 --set _shutterSpeed=0", "_shutterSpeed has to be more than 0."},
        {"--set _outputFilePath=" + folder, "_outputFilePath matters only with _zChannelFlag=1"}};
    // The range of _filterValue and the zero of _shutterSpeed are tried together with the switches
    // of their effects, in one command. Every refusal here has status 2, like a wrong command
    // line.
    for (const auto &[arguments, sentence] : refused) {
        const Outcome outcome = lumahost(arguments + " " + database + " sample");
        EXPECT_EQ(outcome.status, 2) << arguments;
        EXPECT_NE(outcome.output.find(sentence), std::string::npos) << outcome.output;
    }

    // A width of 14 is one below the limit of 15. The whole output is compared, so the reason must
    // stand in a single line, without a summary of written pictures after it.
    const Outcome tiny =
        lumahost("--lines wire --size 14x10 --output " + pictures + "/tiny " + database + " sample");
    EXPECT_EQ(tiny.status, 1);
    EXPECT_EQ(
        tiny.output,
        "lumahost: Frame 1 could not be rendered: A picture of lines has to be at least 15 pixels wide.\n");

    // A missing picture doesn't matter if an input replaces it.
    std::filesystem::remove(database + "/PICTURES/tiles.pic");
    // One white pixel is enough to replace the texture, whatever the size of the picture that was
    // removed.
    const uint32_t white = 0xFFFFFFFF;
    ASSERT_TRUE(writePng((folder + "/logo.png").c_str(), 1, 1, &white));
    for (const auto &[input, status] :
         {std::pair(std::string(), 3), {"--input tiles=" + folder + "/logo.png ", 0}}) {
        // Both runs render the same frames from the same incomplete database. Without the input,
        // the status is 3 and the output has the word "missing". With it, the status is 0 and the
        // word must be absent.
        const Outcome film = lumahost("--size 32x18 --frames 1-2 --output " + pictures + "/shot " + input +
                                      database + " sample");
        EXPECT_EQ(status, film.status) << film.output;
        // Compares two truth values, so it fails both when a missing picture isn't told and when a
        // replaced one is.
        EXPECT_EQ(status == 0, film.output.find("missing") == std::string::npos) << film.output;
    }
}

// ---- Damaged databases

struct DamagedScene {
    // The name that the command line gets, without a version. Two entries may share it, as those
    // of sample do.
    const char *name;
    // 1 if the scene file itself is damaged, so that there is nothing to render. 3 if the scene
    // can be read but elements of it can't.
    int status;
    std::vector<const char *> files; // damaged at the same time; each must be reported
};

// The scene file of sample has an entry of its own, because its damage ends in another status than
// damage to the elements. The elements share an entry, so that one run per kind of damage covers
// them all. That works only if the program goes on after the first bad file and reports the others
// as well. Paths are relative to the database.
static const DamagedScene damagedScenes[] = {
    {"sample", 1, {"SCENES/sample.1-0.dsc"}},
    {"sample",
     3,
     {"ANIMATION/sample-bar1.1-0.ani", "CAMERAS/sample-cam_int1.1-0.cam", "LIGHTS/sample-lamp1.1-0.lig",
      "MATERIALS/sample-glaze.1-0.mtr", "MATERIAL_SHADERS/sample-glow.1-0.shd", "MODELS/sample-ball.1-0.hrc",
      "PICTURES/tiles.pic", "SETUP_CHANNELS/sample.1-0.chn", "SETUP_FLOCK/sample.1-0.flk",
      "SETUP_VANT/sample.1-0.sts", "SPREADSHEET_SETUP/sample.1-0.spd", "TEXTURES2D/sample-ball.1-0.txt",
      "TEXTURES3D/sample-marble.1-0.t3D"}},
    {"gear_train", 3, {"EXPRESSIONS/gear_train.1-0.exp"}},
    {"bent", 3, {"LATTICES/bent-jellyBLat.1-0.lat"}},
    {"ripples", 3, {"WAVES/ripples-rings.1-0.wav"}},
    {"shape_shifters",
     3,
     {"CLUSTERS/shape_shifters-puddingcls0.1-0.cls", "SHAPES/shape_shifters-faceShp.1-0.shp"}},
};

// Reads bytes as they are, zeros and line ends included, so that a file can be put back exactly. A
// file that can't be opened gives an empty string and no error.
static std::string contentOf(const std::string &path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Adds elements that only programs with a screen make
static void addSetups(const std::string &database)
{
    // These files go into folders that the sample scene has to have made already: a stream doesn't
    // create folders, and it fails silently. So the sample must be written before this runs.
    const std::pair<const char *, const char *> files[] = {
        {"SETUP_CHANNELS/sample.1-0.chn", "SCHN3.7\nCHANNELS 3.51\nCAPTURE ON\nFRAMERATE OFF\n"},
        {"SETUP_FLOCK/sample.1-0.flk", "SFLK3.7\nParticle\n  Name drops\n  Number 20\nEnd\n"},
        {"SPREADSHEET_SETUP/sample.1-0.spd", "STARTofQUERY\n  QUERY_NAME all\nENDofQUERY\n"},
        {"MATERIAL_SHADERS/sample-glow.1-0.shd", "SHAT3.7\n\n_FILETYPE\nORDER 1\n_END\n\n_DATA\n_END\n"}};
    const std::string scene = database + "/SCENES/sample.1-0.dsc";
    std::string text = contentOf(scene);
    for (const auto &[name, content] : files) {
        std::ofstream(database + "/" + name) << content;
        const std::filesystem::path path = name;
        // The scene has to list an element, or its file would be ignored and its damage not
        // noticed. From SETUP_FLOCK/sample.1-0.flk comes "CHAPTER SETUP_FLOCK NBELEM 1 sample.1-0
        // ; EndOfCHAPTER": the folder is the chapter, and the stem loses just the last ending, so
        // the version stays. If the scene had no EndOfELEMENTS, insert() would throw.
        text.insert(text.find("EndOfELEMENTS"), "CHAPTER " + path.parent_path().string() + " NBELEM 1 " +
                                                    path.stem().string() + " ; EndOfCHAPTER\n");
    }
    std::ofstream(scene) << text;
}

// Makes two system calls fail in this process, as in a container with a limit of processes, or on an old system that
// lacks a call
static void refuse(unsigned call, unsigned other, unsigned error)
{
    // The filter loads the number of the system call. If it equals `call`, one instruction is
    // skipped and the error is returned. If not, it is compared with `other`: a match goes on to
    // the error, anything else skips it and is allowed. To refuse a single call, pass its number
    // twice.
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, call, 1, 0), BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, other, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | error), BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW)};
    const sock_fprog program = {std::size(rules), rules};
    // A process without privileges may install a filter only after this. The filter can't be taken
    // off again, and it outlives exec, so call this in a child process that becomes the host
    // program.
    prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
    // Status 99 tells the parent that the system takes no filter. _exit leaves out the exit
    // handlers and the buffered output that the child has inherited from the test.
    if (prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) != 0)
        _exit(99);
}

// The filter has to apply to the host and not to the tests, so each case forks, refuses the calls
// in the child and then replaces the child by the host. The host must still write every frame,
// with status 0.
TEST_F(HostProgram, RendersInContainersThatRefuseCalls)
{
    EXPECT_EQ(0, system((built("sample_scene") + " " + path("db") + " >/dev/null").c_str()));
    // The strings are made before the fork, so that the child only has to pass pointers on.
    const std::string host = built("lumahost"), database = path("db");
    // A C library may start threads by clone or clone3, so both are refused, with the error that a
    // limit of processes gives. An old kernel answers ENOSYS to a call that it doesn't know, here
    // statx.
    const struct {
        const char *name;
        unsigned call, other, error;
    } cases[] = {{"threads", SYS_clone, SYS_clone3, EAGAIN}, {"statx", SYS_statx, SYS_statx, ENOSYS}};
    for (const auto &[name, call, other, error] : cases) {
        SCOPED_TRACE(name);
        const std::string output = path(name);
        const pid_t process = fork();
        if (process == 0) {
            refuse(call, other, error);
            execl(host.c_str(), host.c_str(), "--frames", "1-3", "--size", "40x30", "--output",
                  output.c_str(), database.c_str(), "sample", nullptr);
            // Reached only if the host couldn't be started. 98 differs from 99, so this is a
            // failure and not a reason to skip.
            _exit(98);
        }
        int status = 0;
        waitpid(process, &status, 0);
        // This has to come before the check of the status, which would otherwise count a machine
        // without filters as a failure.
        if (WIFEXITED(status) && WEXITSTATUS(status) == 99)
            GTEST_SKIP() << "this machine refuses no system calls";
        // The raw status is 0 only for a normal exit with 0, so an end by a signal fails here,
        // too.
        EXPECT_EQ(0, status);
        for (const char *frame : {".0001.png", ".0002.png", ".0003.png"})
            EXPECT_FALSE(bytesOf(output + frame).empty()) << frame;
    }
}

// Archives may contain anything, and a power cut may leave files empty, cut short or full of zeros. Opening a pipe or
// reading a device to its end would never return. Damage that isn't reported is made permanent by the next save.
TEST_F(HostProgram, TellsEveryDamagedFile)
{
    // Each function gets a path where nothing exists any more, as mkfifo and create_symlink need
    // it, and the former content. "zeros" keeps the size of the file, "half" rounds it down. The
    // braces in std::ofstream{path} matter: with parentheses, the statement would declare a
    // variable named path instead of creating a file.
    const std::pair<const char *, std::function<void(const std::string &path, const std::string &content)>>
        damages[] = {
            {"empty", [](auto &path, auto &) { std::ofstream{path}; }},
            {"zeros",
             [](auto &path, auto &content) { std::ofstream(path) << std::string(content.size(), '\0'); }},
            {"half",
             [](auto &path, auto &content) { std::ofstream(path) << content.substr(0, content.size() / 2); }},
            {"a pipe", [](auto &path, auto &) { mkfifo(path.c_str(), 0600); }},
            {"a device", [](auto &path, auto &) { std::filesystem::create_symlink("/dev/zero", path); }},
        };
    const std::string database = folder + "/db/";
    // All the samples share one database. addSetups() comes after them, because it changes the
    // scene file that sample_scene writes.
    for (const char *program : {"sample_scene", "bent_models", "gear_train", "ripples", "shape_shifters"})
        ASSERT_EQ(system((built(program) + " " + folder + "/db >/dev/null").c_str()), 0);
    addSetups(database);

    for (const DamagedScene &scene : damagedScenes) {
        const std::string arguments =
            "--size 32x18 --frames 1 --output " + folder + "/picture " + folder + "/db " + scene.name;
        // The whole scene has to render without complaint first. Otherwise a status of 3 below
        // could have another cause than the damage. For the second entry of sample, this also
        // shows that the first one has put its file back.
        EXPECT_EQ(lumahost(arguments).status, 0) << scene.name;

        for (const auto &[damage, apply] : damages) {
            SCOPED_TRACE(scene.name + std::string(", ") + damage);
            std::vector<std::string> contents;
            // The order matters: the content is kept first, then the file is removed, and then the
            // damaged one takes its place. All files of the entry are damaged before the host
            // runs.
            for (const char *file : scene.files) {
                contents.push_back(contentOf(database + file));
                std::filesystem::remove(database + file);
                apply(database + file, contents.back());
            }

            // A host that waits for a pipe or reads a device without end would block the tests.
            // After ten minutes, timeout ends it with status 124, which no entry expects.
            const Outcome outcome = lumahost(arguments, "timeout 600");
            EXPECT_EQ(outcome.status, scene.status);
            for (size_t i = 0; i < contents.size(); ++i) {
                // The message must name the folder, the element and the version, as in
                // "LIGHTS/sample-lamp1.1-0". The ending is cut off, so a message passes with or
                // without it.
                const std::string name = std::filesystem::path(scene.files[i]).replace_extension();
                EXPECT_NE(outcome.output.find(name), std::string::npos) << name << " isn't in\n"
                                                                        << outcome.output;
                // The damaged file has to go before the good one is written. Opening the pipe for
                // writing would wait for a reader, and writing through the link would end up in
                // the device, with the link still in place.
                std::filesystem::remove(database + scene.files[i]);
                std::ofstream(database + scene.files[i]) << contents[i];
            }
        }
    }
}

TEST_F(HostProgram, ConvertsPictures)
{
    const std::string source = "tests/picture/foreign/mapped.tga", first = folder + "/first.",
                      second = folder + "/second.";

    // Turns the foreign picture into a PNG first, so that the loop compares two files of our own
    // writer.
    ASSERT_EQ(lumahost("--convert " + source + " " + first + "png").status, 0);
    // Each format has to return the picture without any loss, on the way from PNG and back.
    for (const char *suffix : {"tif", "sgi", "rla", "pict", "art", "vertigo", "pic"}) {
        ASSERT_EQ(lumahost("--convert " + first + "png " + second + suffix).status, 0) << suffix;
        ASSERT_EQ(lumahost("--convert " + second + suffix + " " + second + "png").status, 0) << suffix;
        EXPECT_EQ(bytesOf(first + "png"), bytesOf(second + "png")) << suffix;
    }
    // The two reasons are an ending that stands for no format and a folder that doesn't exist. A
    // conversion doesn't create that folder.
    for (const auto &[target, reason] : {std::pair(first + "nothing", "its ending names no format"),
                                         {folder + "/nowhere/first.pic", "No such file or directory"}}) {
        const Outcome outcome = lumahost("--convert " + source + " " + target);
        EXPECT_EQ(outcome.status, 1);
        EXPECT_NE(outcome.output.find(target + " can't be written: " + reason), std::string::npos)
            << outcome.output;
    }

    // Losses of a conversion are reported.
    const uint32_t half = 0x80FFFFFF;
    // One white pixel, half transparent: the highest byte is alpha. TIFF files are written without
    // it, which has to be told, while SGI files keep it, so a message there would be wrong.
    ASSERT_TRUE(writePng((first + "png").c_str(), 1, 1, &half));
    for (const auto &[suffix, isTold] : {std::pair("tif", true), {"sgi", false}}) {
        const Outcome outcome = lumahost("--convert " + first + "png " + second + suffix);
        EXPECT_EQ(0, outcome.status);
        EXPECT_EQ(isTold, outcome.output.find("is written without alpha") != std::string::npos)
            << outcome.output;
    }
    // second.tif is still the one from the loop above. White with alpha 0x80 over black is 255 *
    // 128 / 255 = 128, so an opaque 0x808080 must be in it. If alpha were simply dropped, the
    // pixel would be full white.
    const uint32_t grey = 0xFF808080;
    ASSERT_EQ(lumahost("--convert " + second + "tif " + second + "png").status, 0);
    ASSERT_TRUE(writePng((first + "png").c_str(), 1, 1, &grey));
    EXPECT_EQ(bytesOf(first + "png"), bytesOf(second + "png")) << "a soft edge became a hard one";

    // Colours that are multiplied by alpha, as in rendered frames, are divided by it for a PNG. Other colours stay.
    using Pixels = std::array<uint32_t, 2>;
    // In the first picture no colour is above its alpha, so it counts as multiplied: 0x40 * 255 /
    // 0x80 gives 0x80, and 0x20 gives 0x40. The opaque pixel stays as it is. In the second
    // picture, 0xFF is above the alpha 0x80, which can't come from multiplying. That decides for
    // the whole picture: its other pixel, 0x80102030, stays too, although it would fit on its own.
    for (const auto &[inFile, inPng] :
         {std::pair(Pixels{0x80804020, 0xFF102030}, Pixels{0x80FF8040, 0xFF102030}),
          {Pixels{0x80FF4020, 0x80102030}, Pixels{0x80FF4020, 0x80102030}}}) {
        ASSERT_TRUE(writePng((first + "png").c_str(), 2, 1, inFile.data()));
        ASSERT_EQ(lumahost("--convert " + first + "png " + first + "pic").status, 0);
        ASSERT_EQ(lumahost("--convert " + first + "pic " + second + "png").status, 0);
        // first.png was the source and now becomes the expected result. That is possible because
        // the conversion has gone through first.pic already.
        ASSERT_TRUE(writePng((first + "png").c_str(), 2, 1, inPng.data()));
        EXPECT_EQ(bytesOf(first + "png"), bytesOf(second + "png"));
    }

    // Rendered colours of shining glass may be larger than alpha. The mark of rendered frames distinguishes them from
    // the picture before.
    std::fstream(first + "pic", std::ios::in | std::ios::out).seekp(103).put(VN_PICTURE_COMPLETE);
    ASSERT_EQ(lumahost("--convert " + first + "pic " + second + "png").status, 0);
    // first.pic still holds the second picture of the loop, which stayed as it was without the
    // mark. With the mark, the same pixels are divided: 0xFF stops at 0xFF, 0x40 becomes 0x80, and
    // 0x10, 0x20 and 0x30 become 0x20, 0x40 and 0x60. The order of the pictures in the loop
    // matters for this.
    const Pixels divided = {0x80FF8040, 0x80204060};
    ASSERT_TRUE(writePng((first + "png").c_str(), 2, 1, divided.data()));
    EXPECT_EQ(bytesOf(first + "png"), bytesOf(second + "png"));
}

// Other programs only know meshes and lines, need a name for each object, and give parts without a material that of the
// part before.
TEST_F(HostProgram, WritesScenesThatOtherProgramsCanRead)
{
    // Each scene is written as a model and its lines are examined. Then the model becomes a scene
    // again, and that scene a model, whose faces must be smooth and flat in the same numbers as
    // before.
    const std::string database = folder + "/db", file = folder + "/scene.obj";
    for (const char *sample : {"fountain", "bent_models"})
        ASSERT_EQ(system((built(sample) + " " + database + " >/dev/null").c_str()), 0);
    std::string materials;
    std::map<std::string, int> faces; // the number of faces in each smoothing group
    // Reads the current scene.obj and scene.mtl and replaces what was read before. A smoothing
    // group applies to the faces after it until the next "s" line, so the last such line is the
    // key under which a face is counted.
    const auto readFaces = [&] {
        std::ifstream lines(file), library(folder + "/scene.mtl");
        materials.assign(std::istreambuf_iterator<char>(library), {});
        faces.clear();
        std::string group;
        for (std::string line; std::getline(lines, line);)
            if (line.starts_with("s "))
                group = line;
            else if (line.starts_with("f "))
                ++faces[group];
    };
    // The whole output is compared: the missing folder isn't made, and nothing else is said.
    const std::string nowhere = folder + "/none/scene.obj";
    EXPECT_EQ("lumahost: " + nowhere + " can't be written: No such file or directory.\n",
              lumahost("--convert " + database + " bent " + nowhere).output);
    for (const char *scene : {"fountain", "bent"}) {
        SCOPED_TRACE(scene);
        ASSERT_EQ(lumahost("--convert " + database + " " + scene + " " + file).status, 0);
        readFaces();
        std::ifstream lines(file);
        std::set<std::string> keywords, objects, used;
        std::string keyword, name;
        for (std::string line; std::getline(lines, line);) {
            // Reading a name from a line with a single word leaves the variable untouched, so the
            // name of an earlier line would be taken for this one.
            name.clear();
            std::istringstream(line) >> keyword >> name;
            // Lines that begin with another character, such as comments with #, don't count as
            // keywords.
            if (isalpha(keyword[0]))
                keywords.insert(keyword);
            if (keyword == "o")
                objects.insert(name);
            if (keyword == "usemtl")
                used.insert(name);
        }
        // The set has to be equal, not just included: a keyword for curves or surfaces would fail
        // here, and so would the loss of lines, normals or texture coordinates.
        EXPECT_EQ(keywords,
                  (std::set<std::string>{"f", "g", "l", "mtllib", "o", "s", "usemtl", "v", "vn", "vt"}));
        EXPECT_LT(3u, objects.size());
        // The line end belongs to the search. Without it, a material would also be found as the
        // beginning of a longer name.
        for (const std::string &material : used)
            EXPECT_NE(materials.find("newmtl " + material + "\n"), std::string::npos) << material;

        const Outcome back = lumahost("--convert " + file + " " + folder + "/back");
        EXPECT_EQ(back.status, 0) << back.output;
        EXPECT_TRUE(std::filesystem::exists(folder + "/back/SCENES/scene.1-0.dsc"));
        EXPECT_TRUE(std::filesystem::exists(folder + "/back/MODELS/scene-scene.1-0.hrc"))
            << "named as the file";
        // A copy, because readFaces() clears the map when the second model is read.
        const std::map<std::string, int> written = faces;
        EXPECT_LT(1u, written.size()) << "some are smooth, some flat";
        // Overwrites the model that was read above, so `written` has to be filled before this.
        ASSERT_EQ(lumahost("--convert " + folder + "/back scene " + file).status, 0);
        readFaces();
        ASSERT_EQ(written.size(), faces.size());
        for (const auto &[group, count] : written) // some faces are nearly flat, and files round their normals
            EXPECT_NEAR(count, faces[group], 5) << group;
        // The next scene is also called "scene". With the folder still there, the checks for
        // version 1-0 would find these files and pass without looking at the new ones.
        std::filesystem::remove_all(folder + "/back");
    }
}

// A box must have light and dark sides, whatever unit the program that wrote it uses.
TEST_F(HostProgram, LightsModelsOfAnySizeAlike)
{
    std::vector<std::string> pictures;
    // The same box in three sizes. The camera and the lights have to follow the size, so the three
    // pictures must be equal to the last bit.
    for (const int size : {1, 100, 10000}) {
        std::ofstream box(folder + "/box.obj");
        // The bits of i are the corner: bit 0 is x, bit 1 is y, bit 2 is z. For i = 6 this gives
        // 0, size, size, which is vertex 7 in the file, since .obj counts from 1.
        for (int i = 0; i < 8; ++i)
            box << "v " << (i & 1) * size << " " << (i >> 1 & 1) * size << " " << (i >> 2) * size << "\n";
        // The corners of each face run counterclockwise as seen from outside, so the normals point
        // outwards.
        box << "f 1 3 4 2\nf 5 6 8 7\nf 1 2 6 5\nf 3 7 8 4\nf 1 5 7 3\nf 2 4 8 6\n";
        // The text may still be in the buffer of the stream. The host has to find the complete
        // file.
        box.close();
        const std::string database = folder + "/db" + std::to_string(size);
        ASSERT_EQ(lumahost("--convert " + folder + "/box.obj " + database).status, 0);
        ASSERT_EQ(lumahost("--size 40x30 --pic --output " + folder + "/box " + database + " box").status, 0);
        VN_PictureRGBA *shown = VN_PictureRGBAAllocate(0, 0);
        ASSERT_TRUE(VN_pictureReadRGBA((folder + "/box.0001").c_str(), shown));
        std::set<int> levels;
        // Only opaque pixels count. The background and the soft edges of the box would add levels
        // that say nothing about the light on its sides.
        for (int i = 0; i < shown->width * shown->height; ++i)
            if (shown->pixels[i] >> 24 == 255)
                levels.insert(int(shown->pixels[i] & 255));
        ASSERT_FALSE(levels.empty());
        EXPECT_LT(40, *levels.rbegin() - *levels.begin());
        // Keeps the raw bytes of the 40 * 30 pixels, which must match --size, because the picture
        // itself is freed in the next step.
        pictures.emplace_back(reinterpret_cast<const char *>(shown->pixels), sizeof *shown->pixels * 40 * 30);
        VN_pictureDisposeRGBA(&shown);
    }
    EXPECT_EQ(pictures[0], pictures[1]);
    EXPECT_EQ(pictures[0], pictures[2]);
}

// The steps build on one database: later ones need the scene flag and its second version from
// earlier ones, so they can't be reordered freely.
TEST_F(HostProgram, MakesScenesOfModelsAndModelsOfScenes)
{
    // A square of 2 by 2 around the origin, with its front towards positive z.
    std::ofstream(folder + "/flag.obj") << "v -1 -1 0\nv 1 -1 0\nv 1 1 0\nv -1 1 0\nf 1 2 3 4\n";

    const std::string database = folder + "/db";
    ASSERT_EQ(lumahost("--convert " + folder + "/flag.obj " + database).status, 0);
    // No frames are asked for, so the program takes them from the scene. It has no movement, and
    // one picture is enough.
    EXPECT_EQ(lumahost("--size 40x30 --output " + folder + "/shot " + database + " flag").status, 0);
    EXPECT_TRUE(std::filesystem::exists(folder + "/shot.0001.png"));
    EXPECT_FALSE(std::filesystem::exists(folder + "/shot.0002.png")) << "nothing moves";
    EXPECT_EQ(lumahost("--convert " + folder + "/none.obj " + database).status, 1);

    // A leaf without thickness is also visible from behind.
    std::ofstream(folder + "/leaf.obj") << "v -1 -1 0\nv 1 -1 0\nv 1 1 0\nv -1 1 0\nf 4 3 2 1\n";
    // The leaf is the same square with its corners in reverse order, so its front points away from
    // the side that the flag shows.
    ASSERT_EQ(lumahost("--convert " + folder + "/leaf.obj " + database).status, 0);
    ASSERT_EQ(lumahost("--size 40x30 --pic --output " + folder + "/leaf " + database + " leaf").status, 0);
    VN_PictureRGBA *leaf = VN_PictureRGBAAllocate(0, 0);
    ASSERT_TRUE(VN_pictureReadRGBA((folder + "/leaf.0001").c_str(), leaf));
    // Row 15, column 20 is the middle of the 40 by 30 picture. An alpha of 0xFF there means that
    // the leaf covers it.
    EXPECT_EQ(0xFFu, leaf->pixels[15 * 40 + 20] >> 24);
    VN_pictureDisposeRGBA(&leaf);

    // A changed model becomes a new version of the scene. A name that scenes can't have is changed.
    const auto expectScene = [&](const std::string &model, const std::string &scene,
                                 const std::string &version) {
        // The quotes keep "my flag.obj" a single argument. The output must be this one line, so a
        // warning would fail here, too.
        const Outcome outcome = lumahost("--convert '" + folder + "/" + model + "' " + database);
        EXPECT_EQ("Scene " + scene + " is in " + database + "\n", outcome.output);
        EXPECT_TRUE(std::filesystem::exists(database + "/SCENES/" + scene + version + ".dsc")) << scene;
    };
    expectScene("flag.obj", "flag", ".1-0");
    std::ofstream(folder + "/flag.obj") << "v -1 -1 0\nv 1 -1 0\nv 1 2 0\nv -1 2 0\nf 1 2 3 4\n";
    // The upper corners are now at y = 2, so the file differs from the one in the database.
    expectScene("flag.obj", "flag", ".2-0");
    std::filesystem::copy(folder + "/flag.obj", folder + "/my flag.obj");
    expectScene("my flag.obj", "my_flag", ".1-0");

    // Older versions stored names with such letters in Latin-1.
    const std::string early = "Fr\xc3\xbch";
    std::filesystem::copy(folder + "/flag.obj", folder + "/" + early + ".obj");
    expectScene(early + ".obj", early, ".1-0");
    // The paths are collected before anything is renamed, because it is unspecified whether an
    // iterator sees entries that change while it runs.
    std::vector<std::filesystem::path> files;
    for (const auto &file : std::filesystem::recursive_directory_iterator(database))
        if (file.path().filename().string().starts_with(early))
            files.push_back(file.path());
    for (const std::filesystem::path &file : files)
        std::filesystem::rename(file, file.parent_path() / VN_latinFromUtf8(file.filename()));
    // The name is still asked for in UTF-8, while the files on the disk now have it in Latin-1.
    EXPECT_EQ(lumahost("--size 40x30 --output " + folder + "/early " + database + " " + early).status, 0);
    EXPECT_TRUE(std::filesystem::exists(folder + "/early.0001.png"));

    // The list names a second database in a folder that doesn't exist. The host gets VN_DBDIR from
    // the environment of this process. It has to mention the absent database, but the scene
    // doesn't need it, so the status stays 0.
    std::ofstream(folder + "/DatabaseDir.rsrc") << "DATABASE away\nPATH " << folder << "/away\n";
    setenv("VN_DBDIR", folder.c_str(), 1);
    const Outcome outcome = lumahost("--size 40x30 --output " + folder + "/shot " + database + " flag");
    // Otherwise the runs below and in other tests would read this list, too.
    unsetenv("VN_DBDIR");
    EXPECT_NE(std::string::npos, outcome.output.find("away")) << outcome.output;
    EXPECT_EQ(outcome.status, 0) << "the scene is whole";

    // The ending is accepted in capitals as well. No version is named, so the latest one, 2-0, has
    // to be written.
    ASSERT_EQ(lumahost("--convert " + database + " flag " + folder + "/BACK.OBJ").status, 0);
    std::ifstream back(folder + "/BACK.OBJ");
    const std::string text(std::istreambuf_iterator<char>(back), {});
    // This corner is at y = 2 only in the second version, and it comes back at its original size.
    // The line end in front makes sure that the line begins with "v".
    EXPECT_NE(std::string::npos, text.find("\nv 1.000000 2.000000 0.000000\n")) << text;
    // Models can be read from .mov files but not written to them, so this is a mistake in the
    // command line.
    EXPECT_EQ(lumahost("--convert " + database + " flag " + folder + "/back.mov").status, 2);
}
