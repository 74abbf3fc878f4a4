#pragma once

#include <filesystem>
#include <fstream>
#include <string>

#include "core/render/sequence.h"
#include "tests/built.h"
#include "tests/render/rendered_scene.h"

// A scene for the external ray tracer, with the stand-in for that program
class TracerRun : public RenderedScene
{
  protected:
    void SetUp() override
    {
        RenderedScene::SetUp();
        VN_mentalRayInit(&VN_defaultControl.tracer);
        VN_defaultControl.tracer.mroutfrm = VN_defaultControl.jump = 0;
        for (char **script : {&VN_defaultControl.prescrpt, &VN_defaultControl.pstscrpt})
            VN_strSet(script, nullptr);
        VN_strSet(&VN_defaultControl.tracer.mroutnam, path("scene").c_str());
        addSquare("sign", paint("red", 1, 0, 0), 2, 0);
        setTracer(built("flat_tracer"));
    }

    void TearDown() override
    {
        unsetenv("VN_MI_TRACER");
        RenderedScene::TearDown();
    }

    static void setTracer(const std::string &command) { setenv("VN_MI_TRACER", command.c_str(), 1); }

    // Replaces the ray tracer by a shell script with these lines.
    void setScript(const std::string &lines)
    {
        const std::string name = path("tracer");
        std::ofstream(name) << "#!/bin/sh\n" << lines << "\n";
        std::filesystem::permissions(name, std::filesystem::perms::owner_all);
        setTracer(name);
    }

    // Renders the sequence and returns the messages.
    static std::string run()
    {
        testing::internal::CaptureStderr();
        VN_sequenceRenderMental(1);
        return testing::internal::GetCapturedStderr();
    }

    bool exists(const std::string &name) const { return std::filesystem::exists(path(name)); }
};
