/*
 * Builds small scenes with formulas, saves them into the database folder db, clears the memory and
 * loads them again, to see that the formulas survive. The models are reached by their place in the
 * chapter, which follows the order of the show() calls, so model(0) is the axle. Other tests pass
 * text directly to VN_expressionWrite and VN_expressionRead, through files in memory.
 */
#include <map>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "tests/database/memory_file.h"
#include "tests/database/saved_scene.h"
#include "tests/formula.h"

class ExpressionFiles : public SavedScene
{
  protected:
    void TearDown() override
    {
        // positions() moves the global frame to 5, and later tests have to start at frame 1 again.
        VN_frameCurrent = 1;
        SavedScene::TearDown();
    }

    __VN_Model *model(int index) { return vn_modelOf(elem(VN_CHAP_MODELS, index)); }
};

// After a load and another save, all files of a scene are the same, and so are its pictures.
TEST_F(ExpressionFiles, KeepASceneAsItIs)
{
    nameScene("gears");
    show("axle");
    show("belt");
    animate(show("wheel"), VN_FCV_MODEL_TRANSLATION_X, 5);
    char name[] = "A", text[] = "axle1.rotz * 2 + RAND(3, 1, 6)";
    // A is a named part of the formula with a text of its own. Its RAND must give the same number
    // after each load, or the pictures below would differ.
    addFormula("wheel1.rotz = -2 * ( A + axle1.etrnx )", {{name, text}});
    addFormula("wheel1.etrnx += 2 - Fc");
    addFormula("belt1.G.etrny = ctr_dist(wheel1., axle1.) / (wheel1.etrnx * 2)");
    addFormula("axle1.rotz = Fc");

    const auto files = [&] {
        std::map<std::string, std::string> contents;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / "db"))
            if (entry.is_regular_file())
                contents[entry.path().filename()] = read(entry.path().c_str());
        return contents;
    };
    const auto positions = [&] {
        VN_frameCurrent = 5;
        VN_sceneUpdateItems(VN_frameToSec(5), 1, nullptr, /*copyBack=*/0);
        std::string text;
        for (int i = 0; i < 3; ++i) {
            const VN_Vector position = model(i)->trans, turn = model(i)->vrot;
            for (const float number : {position.x, position.y, turn.z})
                text += std::to_string(number) + " ";
        }
        return text;
    };

    // The scene is moved to frame 5 before this save, as it is before each save in the loop, so
    // that equal files can be expected.
    const std::string shown = positions();
    EXPECT_NE(0, save(db));
    const auto saved = files();
    EXPECT_TRUE(saved.contains("gears.1-0.exp"));
    for (int pass = 0; pass < 2; ++pass) {
        clearScene();
        ASSERT_NE(0, load(db, "gears.1-0"));
        EXPECT_EQ(shown, positions());
        EXPECT_NE(0, save(db));
        // A name that isn't in saved means that the save made a new version although nothing had
        // changed. A real change does so: the fifth formula below leads to gears.2-0.exp.
        for (const auto &[name, bytes] : files())
            EXPECT_TRUE(saved.contains(name) && saved.at(name) == bytes) << name;
    }

    addFormula("axle1.etrnz = 1");
    EXPECT_NE(0, save(db));
    EXPECT_NE(std::string::npos, read("db/EXPRESSIONS/gears.2-0.exp").find("EXPRESSION expr5.1-0"));
}

// "+= 2" is stored as a sum with the driven value itself. In a copy, that has to be the value of the copy's own model.
TEST_F(ExpressionFiles, AddToTheModelThatTheyAreCopiedTo)
{
    nameScene("gears");
    show("axle");
    show("wheel");
    addFormula("axle1.etrny += 2");
    EXPECT_NE(0, save(db));
    clearScene();
    ASSERT_NE(0, load(db, "gears.1-0"));

    // 10 + 2 gives 12 for the wheel. If the copied sum still read the axle, which has 0 before and
    // 2 after its own formula, 12 couldn't come out.
    model(1)->trans.y = 10;
    EXPECT_EQ(
        0, VN_copyElemExpression(vn_elementOf(model(0)), vn_elementOf(model(1)), 1, chapter(VN_CHAP_MODELS)));
    VN_sceneUpdateItems(0, 1, nullptr, /*copyBack=*/0);
    EXPECT_EQ(2, model(0)->trans.y);
    EXPECT_EQ(12, model(1)->trans.y);
}

TEST_F(ExpressionFiles, AreWrittenWithoutNamesOfElements)
{
    show("axle");
    show("wheel");
    char name[] = "A", text[] = "axle1.rotx";
    // wheel1, which the formula itself names, becomes arg1, and axle1 from the text of A becomes
    // arg2. The -= is spelled out as a difference from ret_el.rotz, and 2.50 is shortened to 2.5.
    addFormula("wheel1.rotz -= 2.50 * ( A + wheel1.rotx )", {{name, text}});
    const VN_Expression *expression = vn_expressionOf(elem(VN_CHAP_EXPRESSIONS, 1));
    EXPECT_EQ(
        "MOD  rotz ret_el \n"
        "    ( \n"
        "       arg1 , \n"
        "       arg2 \n"
        "    ) \n"
        "{ \n"
        "    A = arg2.rotx ; \n"
        "    return( ret_el.rotz - ( 2.5 * ( A + arg1.rotx ) ) ); \n"
        "} \n",
        bytesOf([=](FILE *file) { VN_expressionWrite(file, const_cast<VN_Expression *>(expression)); }));
}

// Wherever a file is cut or changed, reading must end. Unknown parts of a formula count as 0.
TEST_F(ExpressionFiles, MayBeDamaged)
{
    const std::string record =
        "MOD etrnx ret_el ( arg1 , arg2 ) { A = 2 * arg2.etrny ; return( A + ( arg1.etrnx ) ); } ";
    const auto isRead = [](const std::string &text) {
        VN_Expression *expression = readFrom(text, VN_expressionRead);
        const bool read = expression != nullptr;
        // Releases what the expression holds, then the record itself. Both calls get null after a
        // refused text.
        VN_expressDataDispose(expression);
        ::free(expression);
        return read;
    };
    // The two longest beginnings aren't tried: they lack at most the closing brace and a blank,
    // after the formula is complete.
    for (size_t size = 0; size + 2 < record.size(); ++size)
        EXPECT_FALSE(isRead(record.substr(0, size))) << size;
    EXPECT_TRUE(isRead(record));
    EXPECT_TRUE(isRead("MOD etrnx ret_el ( ) { return( arg7.etrnx ); } "));
    EXPECT_FALSE(isRead("MOD etrnx ret_el ( ) { return( 1 + ); } "));
    EXPECT_FALSE(isRead("MOD etrnx ret_el ( ) { return( " + std::string(100000, '(') + " ); } "));
}

TEST_F(ExpressionFiles, NameAnExpressionThatCantBeRead)
{
    nameScene("gears");
    show("axle");
    show("wheel");
    addFormula("wheel1.etrnx = axle1.etrnx + 5");
    addFormula("wheel1.etrny = 4");
    EXPECT_NE(0, save(db));
    const std::filesystem::path path = folder / "db/EXPRESSIONS/gears.1-0.exp";
    std::string text = read("db/EXPRESSIONS/gears.1-0.exp");
    // The text was read before, since opening the stream empties the file. Both strings have 14
    // characters, and only the last one changes, from 5 to +.
    std::ofstream(path) << text.replace(text.find("arg1.etrnx + 5"), 14, "arg1.etrnx + +");

    clearScene();
    testing::internal::CaptureStderr();
    EXPECT_NE(0, load(db, "gears.1-0"));
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find(
                                     "The expression expr1 can't be read: syntax error"));
    VN_sceneUpdateItems(0, 1, nullptr, /*copyBack=*/0);
    EXPECT_EQ(0, model(1)->trans.x);
    EXPECT_EQ(4, model(1)->trans.y);
}
