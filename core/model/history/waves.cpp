// Waves that are deleted come back to the model that they went through.

#include <memory>

#include "core/database/sceneelem.h"
#include "core/deform/wave.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/history/made.h"
#include "core/model/history/state.h"
#include "core/model/history/ties.h"
#include "core/model/model.h"
#include "core/model/transform.h"

using namespace history;

namespace
{

class WaveExistence : public State
{
  public:
    WaveExistence(__VN_GrafNode *node, bool deleted)
        : wave(static_cast<wave_list_struct *>(node->data)), wasMade(!deleted)
    {
        if (deleted)
            prepare(node);
    }
    ~WaveExistence() override
    {
        if (!isGone)
            return;
        wave->isKept = 0;
        VN_waveDispose(&wave);
    }

    bool exchange(Changes &changes) override
    {
        changes.geometry = true;
        if (isGone) {
            putBack();
        } else if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), wave, VN_GRAF_WAVE)) {
            prepare(node);
            VN_graflistDeleteGrafnode(vn_currentGrafList(), node);
        }
        return true;
    }

    const void *made() const override { return wasMade ? wave : nullptr; }

  private:
    // Before it goes
    void prepare(__VN_GrafNode *node)
    {
        isGone = true;
        wave->isKept = 1;
        ties = std::make_unique<Ties>(node);
        if (wave->icon)
            VN_modelState(wave->icon, &scaling, &rotation, &translation);
    }

    // The relation to its model brings the two together again. The icon is told in that model's axes then.
    void putBack()
    {
        isGone = false;
        wave->isKept = 0;
        vn_waveEnterScene(wave);
        ties->restore();
        ties = nullptr;
        if (wave->icon)
            VN_modelSetState(wave->icon, &scaling, &rotation, &translation);
        if (wave->model)
            VN_modelUpdateDependency(VN_modelRoot(wave->model), nullptr);
    }

    wave_list_struct *wave;
    bool isGone = false, wasMade;
    VN_Vector scaling, rotation, translation;
    std::unique_ptr<Ties> ties; // while it is gone
};

} // namespace

int vn_waveSaveHistoryDelete(__VN_GrafNode *node)
{
    if (!records() || !node || node->type != VN_GRAF_WAVE || !node->data)
        return 0;
    save(std::make_unique<WaveExistence>(node, true));
    return 1;
}

void history::saveMadeWave(__VN_GrafNode *node)
{
    saveFirst(std::make_unique<WaveExistence>(node, false));
}
