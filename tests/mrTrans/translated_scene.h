#pragma once

#include <fstream>
#include <regex>

#include "core/matter/light_types.h"
#include "core/matter/scene_text.h"
#include "core/matter/texture3d.h"
#include "core/mrTrans/tracer_run.h"
#include "core/render/render_dictionary.h"
#include "tests/render/rendered_scene.h"

// A small scene that is translated for the external ray tracer. Vectors are written as readable text.

inline const int vectorsAreReadable = setenv("VN_ASCII_VECTORS", "1", 1);

class Translation : public RenderedScene
{
  protected:
    void SetUp() override
    {
        RenderedScene::SetUp();
        modelsStandAlone = true; // so that each model is one object of the text
        VN_mentalRayInit(&VN_defaultControl.tracer);
        VN_defaultControl.tracer.mroutfrm = VN_defaultControl.jump = 0;
        VN_uniqueNameFlag = 0;
        VN_strSet(&VN_defaultControl.tracer.mroutnam, path("out.mi").c_str());
        VN_defaultControl.tracer.mroutfil = 1;
        VN_defaultControl.dispfb = 0;
    }

    void TearDown() override
    {
        VN_uniqueNameFlag = 1;
        VN_defaultControl.tracer.mroutfil = 0;
        for (__VN_Model *model : models) { // the fixture frees the textures
            model->txt = model->gTxt = nullptr;
            model->nbTxt = 0;
        }
        RenderedScene::TearDown();
        for (__VN_Texture3D *solid : solids)
            VN_txt3dFree(nullptr, solid);
    }

    __VN_Texture3D *newMarble()
    {
        solids.push_back(VN_texture3DAllocate());
        add(VN_CHAP_TEXTURES3D, "marble", solids.back());
        return solids.back();
    }

    // Writes the scene files of a run and returns its status.
    int translate(int mode = VN_TRACER_SCENE_FILE)
    {
        VN_ElemDict render;
        __VN_Elem *material = VN_createRenderDictionary(dict, &render, /*expand=*/1, /*addDefault=*/1);
        VN_mentalShaderScan(&render, &VN_defaultControl, /*wholeScene=*/1);
        VN_Camera *cameras = &camera;
        VN_renderExecuteParms parms = {};
        parms.renderDict = &render;
        parms.sceneDict = dict;
        parms.control = VN_defaultControl;
        parms.modelChoice = parms.batch = 1;
        parms.cameras = &cameras;
        parms.sceneName = "test";
        parms.sceneOutput = sceneOutput;
        parms.mutex = -1;
        parms.mode = mode;

        testing::internal::CaptureStderr();
        int status = VN_TRACER_DONE;
        try {
            sequence_mental(&parms);
        } catch (const vn_TranslationEnd &end) {
            status = end.status;
        }
        messages = testing::internal::GetCapturedStderr();
        VN_cleanupTranslator(&parms);
        VN_deleteRenderDictionary(dict, &render, material, /*expanded=*/1);
        return status;
    }

    std::string read(const char *file = "out.mi") const
    {
        std::ifstream stream(path(file));
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    std::string text()
    {
        EXPECT_EQ(VN_TRACER_DONE, translate()) << messages;
        return read();
    }

    // Returns what the pattern's first group matches, in the order of the text.
    static std::vector<std::string> all(const std::string &text, const char *pattern)
    {
        std::vector<std::string> result;
        const std::regex expression(pattern);
        for (std::sregex_iterator i(text.begin(), text.end(), expression), end; i != end; ++i)
            result.push_back((*i)[1]);
        return result;
    }

    static std::string between(const std::string &text, const std::string &from, const std::string &to)
    {
        const size_t start = text.find(from), end = text.find(to, start);
        return start == text.npos || end == text.npos ? "" : text.substr(start, end - start);
    }

    using Names = std::vector<std::string>;
    std::string messages;
    int sceneOutput = -1; // the pipe, in runs that send the scene to a tracer
    std::vector<__VN_Texture3D *> solids;
};
