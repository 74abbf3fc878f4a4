// The samples show what Lumacast can do. So their pictures are compared with the accepted ones: few faults of what
// users see leave all of them as they were.

#include <filesystem>
#include <map>
#include <set>
#include <sstream>

#include "core/geometry/digest.h"
#include "core/system/process.h"
#include "tests/accepted.h"
#include "tests/host/program.h"
#include "tests/picture_colours.h"

namespace fs = std::filesystem;

// A weak declaration links even without a definition and then has a null address, so SetUp can
// test the name like a pointer.
extern "C" [[gnu::weak]] void __lsan_do_leak_check(); // exists only in sanitized programs

// A parameter is the name of one sample program. FollowTheSettings uses the same fixture through
// TEST_F and has no parameter, which is why make takes the name as an argument: GetParam may be
// called only in TEST_P.
class Samples : public HostProgram, public testing::WithParamInterface<const char *>
{
  protected:
    static void SetUpTestSuite() { compareWithAccepted(); }

    void SetUp() override
    {
        // A skip in SetUp keeps the body of the test from running, so no sample is made.
        if (__lsan_do_leak_check)
            GTEST_SKIP() << "sanitized programs round some numbers otherwise";
    }

    void make(const char *sample) const
    {
        // command holds bare pointers into these strings, so they need variables that outlive the
        // call.
        const std::string program = built(sample), database = path("db");
        const char *const command[] = {program.c_str(), database.c_str(), nullptr};
        ASSERT_EQ(VN_runProgram(command), 0);
    }

    // Adds a digest of all files in each chapter of the database to the text of the test.
    void showFiles() const
    {
        // Directory iterators promise no order, but the digest depends on it; the set sorts the
        // paths.
        std::set<fs::path> files;
        for (const auto &file : fs::recursive_directory_iterator(path("db")))
            if (file.is_regular_file() && file.path().filename() != "Chapter.rsrc")
                files.insert(file.path());
        // The key is the folder that directly holds the file. A new entry starts with a count of
        // 0.
        std::map<std::string, std::pair<int, vn_Digest>> chapters;
        for (const fs::path &file : files) {
            auto &[count, digest] = chapters[file.parent_path().filename()];
            const std::string name = file.filename();
            std::string bytes = bytesOf(file);
            // Without this, the digest would change with the folder's name. The search goes on at
            // the same place because the bytes behind the erased name have moved there.
            for (size_t at = 0; (at = bytes.find(folder, at)) != bytes.npos;) // the temporary folder
                bytes.erase(at, folder.size());
            // The name is part of the digest, so a renamed file changes it even if its bytes stay
            // the same.
            digest.add(name.data(), name.size());
            digest.add(bytes.data(), bytes.size());
            ++count;
        }
        for (auto &[chapter, found] : chapters) {
            std::ostringstream line;
            // The count has to come before std::hex, which stays in force: 12 files would
            // otherwise be written as c.
            line << chapter << " " << found.first << " files " << std::hex << found.second.value() << "\n";
            addToAccepted(line.str());
        }
    }

    // Renders frames of a scene, and adds their colours to the text of the test.
    void show(const std::string &scene, const std::string &options) const
    {
        const Outcome outcome = lumahost("--pic --size 96x54 " + options + " --output " + path(scene) + " " +
                                         path("db") + " " + scene);
        EXPECT_EQ(outcome.status, 0) << scene << " " << options << outcome.output;
        std::set<fs::path> files;
        for (const auto &file : fs::directory_iterator(folder))
            if (file.path().extension() == ".pic")
                files.insert(file.path());
        EXPECT_FALSE(files.empty()) << scene << " " << options;
        for (const fs::path &file : files) {
            VN_Picture picture = {};
            EXPECT_EQ(1, VN_pictureRead(file.c_str(), &picture)) << file;
            addToAccepted(file.stem().string() + coloursOf(picture) + "\n");
            VN_pictureDispose(&picture);
            // The next call collects every .pic in the folder again, so it must find none of this
            // one.
            fs::remove(file);
        }
    }
};

TEST_P(Samples, LookAsAccepted)
{
    make(GetParam());
    showFiles();
    std::set<std::string> scenes;
    // The name ends at the first dot: sample.1-0.dsc gives sample, and several versions of a scene
    // give one entry.
    for (const auto &file : fs::directory_iterator(path("db/SCENES")))
        if (const std::string name = file.path().filename(); name.ends_with(".dsc"))
            scenes.insert(name.substr(0, name.find('.')));
    // The range has a step of 12, so it asks for frames 6, 18 and 30.
    for (const std::string &scene : scenes)
        show(scene, "--frames 6-30/12");
}

INSTANTIATE_TEST_SUITE_P(All, Samples,
                         testing::Values("bent_models", "carved_models", "custom_effects", "cut_lanterns",
                                         "fairground", "first_scene", "fountain", "gear_train", "lettering",
                                         "melting_drops", "potted_plant", "render_gallery", "ripples",
                                         "sailing_boat", "sample_scene", "shape_shifters", "skinned_limbs",
                                         "walking_figure", "wind_chimes", "workshop", "wrecking_ball"),
                         [](const auto &sample) { return std::string(sample.param); });

TEST_F(Samples, FollowTheSettings)
{
    make("sample_scene");
    for (const char *options :
         {"--antialias 0", "--antialias 3", "--lines outlines", "--lines edges", "--lines wire",
          "--set _texture2d=0", "--set _texture3d=0", "--set _shadow=0", "--set _reflection=0",
          "--set _refraction=0", "--set _motionBlurActive=1",
          "--set _motionBlurActive=1 --set _shutterSpeed=0.5",
          "--set _subregionActive=1 --set _sfoLeft=0.2 --set _sfoRight=0.7 --set _sfoBottom=0.1 --set "
          "_sfoTop=0.6",
          "--set _antiAliasingActive=1 --set _antiAliasingMethod=1", "--set _pixelRatio=2",
          "--set _animStretchActive=1 --set _animStretchScale=2"}) {
        // The options stand above their colours, so a difference in the text can be traced to its
        // setting.
        addToAccepted(std::string(options) + "\n");
        show("sample", std::string("--frames 11 ") + options);
    }
}
