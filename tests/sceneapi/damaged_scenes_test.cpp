/*
 * Breaks the files of stored scenes at random and checks that whatever still loads has no faults.
 * Five programs fill one database; each round then picks a scene, damages one of its files, tries
 * to load the scene and writes the file back. The round's number seeds these choices, so a round
 * can be repeated. A second test loads a fixed description whose camera has no file.
 */
#include <random>
#include <sstream>

#include "core/anim/updlist.h"
#include "core/database/sceneelem.h"
#include "core/model/scene_valid.h"
#include "tests/built.h"
#include "tests/sceneapi/databases.h"

// However the files of a scene are damaged, it must load as a valid scene or not at all.
class DamagedScenes : public Databases
{
  protected:
    using Lines = std::vector<std::string>;

    // Damages lines of the description. It connects all parts of a scene, and lines are what people and programs
    // damage.
    void damageDescription(std::string &text)
    {
        Lines lines;
        std::istringstream source(text);
        for (std::string line; std::getline(source, line);)
            lines.push_back(line);
        std::string &one = lines[randomBelow(lines.size())], &other = lines[randomBelow(lines.size())];
        switch (randomBelow(5)) {
        case 0:
            std::swap(one, other);
            break;
        case 1:
            one = other;
            break;
        case 2:
            one.clear();
            break;
        case 3:
            one += " " + other;
            break;
        case 4:
            // The new number lies between -5 and 24, so counts can become negative, too big or a
            // digit longer: with 24, "NBELEM 12" turns into "NBELEM 242". A line without digits
            // stays as it is.
            if (const size_t digit = one.find_first_of("0123456789"); digit != one.npos)
                one.replace(digit, 1, std::to_string(int(randomBelow(30)) - 5));
            break;
        }
        text.clear();
        for (const std::string &line : lines)
            text += line + "\n";
    }

    void damageBytes(std::string &bytes)
    {
        // One time in four the file is cut short. The new size is below the old one and may be 0,
        // which ends the caller's loop.
        if (randomBelow(4) == 0)
            return bytes.resize(randomBelow(bytes.size()));
        for (int i = 0; i < 4; ++i)
            bytes[randomBelow(bytes.size())] = "\0\1\x7F\x80\xFF"[randomBelow(5)];
    }

    // The plain remainder gives the same numbers with every standard library, which
    // std::uniform_int_distribution doesn't promise. A count of 0 gives 0 instead of a division by
    // zero.
    size_t randomBelow(size_t count) { return random() % std::max<size_t>(count, 1); }

    std::mt19937 random;
};

// LUMACAST_DAMAGE_ROUNDS=10000 runs more rounds, LUMACAST_DAMAGE_TRACE=1 prints each with the system's messages,
// LUMACAST_DAMAGE_FIRST sets the first round.
TEST_F(DamagedScenes, LoadAsWholeOnes)
{
    const auto number = [](const char *name, int otherwise) {
        const char *text = getenv(name);
        return text ? atoi(text) : otherwise;
    };
    const char *const scenes[] = {"sample", "shape_shifters", "potted_plant", "wrecking_ball", "ripples"};
    for (const std::string scene : scenes) {
        const std::string program = built((scene == "sample" ? "sample_scene" : scene).c_str()),
                          target = path("db");
        const char *const arguments[] = {program.c_str(), target.c_str(), nullptr};
        ASSERT_EQ(0, VN_runProgram(arguments));
    }
    int database;
    ASSERT_EQ(0, QLN_databaseLoad(path("db").c_str(), &database));
    std::vector<std::string> files;
    for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / "db"))
        if (entry.is_regular_file() && entry.path().filename() != "Chapter.rsrc")
            files.push_back(std::filesystem::relative(entry.path(), folder));
    // Directory iteration has no fixed order. Unsorted, the same round could damage another file
    // elsewhere.
    std::sort(files.begin(), files.end());

    const int first = number("LUMACAST_DAMAGE_FIRST", 0), rounds = number("LUMACAST_DAMAGE_ROUNDS", 50);
    const bool traces = getenv("LUMACAST_DAMAGE_TRACE");
    if (!traces)
        testing::internal::CaptureStderr();
    for (int round = first; round < first + rounds; ++round) {
        // The choices depend on the round's number alone, so LUMACAST_DAMAGE_FIRST=37 with
        // LUMACAST_DAMAGE_ROUNDS=1 repeats round 37.
        random.seed(round);
        const std::string name = scenes[randomBelow(std::size(scenes))];
        SCOPED_TRACE(name + ", round " + std::to_string(round));
        if (traces)
            fprintf(stderr, "%s, round %d\n", name.c_str(), round);

        std::string file = "db/SCENES/" + name + ".1-0.dsc";
        // One round in four damages any file whose name begins with the scene's, which can be the
        // description again. Drawing goes on until a name fits, so there must be such a file.
        if (randomBelow(4) == 0)
            do
                file = files[randomBelow(files.size())];
            while (std::filesystem::path(file).filename().string().find(name) != 0);
        const std::string original = read(file);
        std::string damaged = original;
        for (size_t count = 1 + randomBelow(3); count > 0 && !damaged.empty(); --count)
            file.ends_with(".dsc") ? damageDescription(damaged) : damageBytes(damaged);
        write(file, damaged);

        QLN_Scene loaded = {};
        ASSERT_EQ(0, QLN_sceneCreate(&loaded));
        // A refused load is a good outcome, too. Only a scene that loaded is checked, after a
        // frame update.
        if (QLN_sceneLoad(&database, name.c_str(), &loaded) == 0)
            qln_inScene(&loaded, [] {
                VN_sceneFrameUpdate(7);
                const char *fault = vn_sceneFault();
                EXPECT_EQ(fault, nullptr) << fault;
                return 0;
            });
        said();
        QLN_sceneDestroy(&loaded);
        write(file, original);
    }
    if (!traces)
        testing::internal::GetCapturedStderr();
}

// Views use the scene's camera, which needs an element.
TEST_F(DamagedScenes, HaveACameraWhenTheirDescriptionLostIt)
{
    int database = makeDatabase("db");
    // The chapter announces two elements but names one, lost.1-0, and the test writes no file for
    // it. The load must still succeed and leave a camera that belongs to an element.
    write("db/SCENES/shot.1-0.dsc",
          "SDSC3.7\nELEMENTS\nCHAPTER CAMERAS NBELEM 2\nlost.1-0 ROOT ;\nEndOfCHAPTER\n"
          "EndOfELEMENTS\nRELATIONS\nEndOfRELATIONS\nENVIRONMENT\nEndOfENVIRONMENT\n");
    ASSERT_EQ(0, QLN_sceneLoad(&database, "shot", &other));
    qln_inScene(&other, [] {
        const char *fault = vn_sceneFault();
        EXPECT_EQ(fault, nullptr) << fault;
        EXPECT_NE(vn_elementOf(VN_procData->camera), nullptr);
        return 0;
    });
}
