// Hosts run in the language of their users, some of which write decimals with a comma. Files and text for other
// programs must keep the point.

#include <math.h>

#include "core/channel/chn_take.h"
#include "core/channel/setup.h"
#include "core/database/foreign_model.h"
#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/picture/palette.h"
#include "core/render/linefile.h"
#include "tests/comma_locale.h"
#include "tests/opensyst/installed_effects.h"

// The writers return what they wrote together with what they read back. So a comma in a file
// changes the result, and so does a number that is cut off at its point when it is read under the
// other locale.
class DecimalComma : public InstalledEffects
{
  protected:
    void SetUp() override
    {
        InstalledEffects::SetUp();
        box = addBox({1.5f, 1, 1}, {0.25f, 0, 0});
    }

    // Whole numbers have no decimal sign, so the check itself doesn't depend on the locale: 0.33
    // becomes " 330". Rounding hides the last digits of a float.
    static std::string thousandths(float value) { return " " + std::to_string(lroundf(1000 * value)); }

    // Returns a file's text without comment lines, which may contain the time.
    std::string content(const std::string &name) const
    {
        std::ifstream file(path(name));
        std::string text;
        for (std::string line; std::getline(file, line);)
            text += line.starts_with("#") ? "" : line + "\n";
        return text;
    }

  public:
    // Each of these writes something, and returns the text written and the values read back.

    std::string effect()
    {
        // A new name for each call, so the second run installs and loads an effect of its own.
        const std::string name = "halves" + std::to_string(++nbEffects);
        // The program must read exactly the lines that the effect sends: three for -srt, one for
        // the time, four for the matrix. It notes the first five of them in "heard", then answers
        // with scale, rotation and translation. The last, 0.5 -1.25 1e-1, comes back as " 500
        // -1250 100".
        put(name + "_program",
            "#!/bin/sh\nread s; read r; read t; read time; read a b c d; read e f g h; read m; read n\n"
            "echo \"$s $r $t $time $a $b $c $d\" >" +
                path("heard") + "\necho 1 1 1; echo 0 0 0; echo 0.5 -1.25 1e-1\n");
        install(name, "Select model box\nProcess p " + name +
                          "_program\nWrite box p -srt\nTime p\nWrite box p -matrix\nReplace box p -srt\n");
        // The effect replaces the translation, so it is set anew; otherwise the second run would
        // send other numbers than the first.
        box->trans = {3.75f, 0, 0};
        const QLN_Elem picked = handleOf(box);
        EXPECT_EQ(1, vn_cusApply("Model", name.c_str(), &picked, 1, nullptr));
        return content("heard") + thousandths(box->trans.x) + thousandths(box->trans.y) +
               thousandths(box->trans.z);
    }

    std::string lines()
    {
        const VN_Vector half = {1, 1, 0};
        EXPECT_EQ(1, vn_linInit(path("drawing").c_str(), &half));
        vn_linMove(-0.5f, -0.5f);
        vn_linDraw(0.5f, 0.25f);
        EXPECT_EQ(1, vn_linClose());
        const std::string from = path("drawing"), to = path("picture");
        // These decimals are text with a point in either locale, as they would be in a script, and
        // have to be understood in both.
        const char *const arguments[] = {"lin2pic", from.c_str(), to.c_str(), "40.0", "-a",  "-p",
                                         "0.75",    "-b",         "0.5",      "0.25", "0.1", "1.0",
                                         "-f",      "1.0",        "0.9",      "0.8",  "1.0"};
        EXPECT_EQ(0, lintopic(std::size(arguments), arguments));
        return read("picture.pic");
    }

    std::string model()
    {
        __VN_Material *paint = VN_materialAllocate();
        paint->diffuse = {0.33f, 0.45f, 0.52f, 0};
        VN_materialAssociate(box, paint, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
        EXPECT_TRUE(vn_objectWriteWavefront(box, path("box.obj").c_str()));
        EXPECT_EQ(
            1, vn_writeVertigoModel(box, static_cast<VN_Mesh *>(box->definition), path("box.pol").c_str()));
        std::string text = content("box.obj") + content("box.mtl") + content("box.pol");
        // A model that can't be read adds nothing to the text, which then differs from that of a
        // run that could read it.
        if (__VN_Model *back = vn_objectReadWavefront(path("box.obj").c_str(), /*orderMeshes=*/0)) {
            text += thousandths(back->nbMtrl ? back->mtrl[0]->diffuse.green : 0);
            vn_foreignModelDispose(&back);
        }
        if (VN_Mesh *back = vn_readVertigoModel(path("box.pol").c_str())) {
            text += thousandths(back->vertices[0].position.x);
            VN_meshDispose(&back);
        }
        return text;
    }

    std::string setup()
    {
        _vn_Chns made, back;
        _vn_ChnDrv glove;
        glove.name = "glove";
        // The frequency comes back as " 2500" and the scale below as " 500".
        glove.frequency = 2.5f;
        glove.dofs.resize(1);
        glove.dofs[0].scale = 0.5f;
        EXPECT_TRUE(vn_chnAddDriver(made, glove));
        EXPECT_TRUE(vn_chnWriteSetup(path("setup.chn").c_str(), made));
        return content("setup.chn") + readSetup("setup.chn");
    }

    std::string readSetup(const std::string &name) const
    {
        _vn_Chns back;
        // A failed reading becomes a text of its own, so the comparison shows it instead of a
        // crash on an empty list.
        if (!vn_chnReadSetup(path(name).c_str(), &back, /*describe=*/false) || back.drivers.empty())
            return "none";
        return thousandths(back.drivers[0].frequency) + thousandths(back.drivers[0].dofs[0].scale);
    }

    std::string take()
    {
        VN_ChnTakeData made, back;
        made.driverName = "glove";
        made.numDofs = 1;
        // The row's time and value are read back as " 500 -2250".
        made.rows = {{0.5f, 0, 1, -2.25f}};
        EXPECT_TRUE(vn_chnWriteTake(path("a.chd"), made));
        EXPECT_TRUE(vn_chnReadTake(path("a.chd"), &back));
        return content("a.chd") +
               (back.rows.empty() ? "" : thousandths(back.rows[0].time) + thousandths(back.rows[0].value));
    }

    std::string palette()
    {
        vn_Palette back;
        EXPECT_TRUE(vn_writePalette(path("palette"), vn_defaultPalette()));
        EXPECT_TRUE(vn_readPalette(path("palette"), &back));
        return content("palette") + (back.entries == vn_defaultPalette().entries ? "the same" : "others");
    }

    __VN_Model *box = nullptr;
    static inline int nbEffects = 0;
};

TEST_F(DecimalComma, IsInNoFileAndNoMessage)
{
    const struct {
        const char *what;
        std::string (DecimalComma::*write)();
    } files[] = {{"an effect that is a program", &DecimalComma::effect},
                 {"a picture of drawn lines", &DecimalComma::lines},
                 {"exported models", &DecimalComma::model},
                 {"a setup of devices", &DecimalComma::setup},
                 {"a take", &DecimalComma::take},
                 {"a palette", &DecimalComma::palette}};
    for (const auto &[what, write] : files) {
        SCOPED_TRACE(what);
        // The expected text is made before the comma locale exists. That locale lasts until the
        // end of this round, so the next writer starts with the former one again.
        const std::string expected = (this->*write)();
        const CommaLocale comma;
        if (!comma.isMade)
            GTEST_SKIP() << "this machine can't make a locale";
        EXPECT_EQ(expected, (this->*write)());
    }
}

TEST_F(DecimalComma, OfFormerSetupsIsUnderstood)
{
    const std::string expected = setup();
    std::string text = read("setup.chn");
    // Each number has one digit before its point, so + 1 hits the point: "2.5" becomes "2,5". The
    // last two are the frequency and the scale from setup(); 3.51 stands in the file besides them.
    for (const char *number : {"3.51", "2.5", "0.5"})
        text.replace(text.find(number) + 1, 1, ",");
    write("former.chn", text);
    EXPECT_EQ(" 2500 500", readSetup("former.chn"));
}
