#include "core/deform/wave.h"

#include "core/model/model.h"
#include "core/ui/status.h"

VN_WaveStatus vn_waveStatus;

void VN_initWave()
{
    if (vn_waveStatus.initialised)
        return;
    vn_waveStatus = {};
    vn_waveStatus.initialised = 1;
}

void VN_modelUnlinkAllWaves(__VN_Model *model)
{
    while (model && model->waves) {
        wave_list_struct *wave = model->waves->wave;
        if (wave->model != model)
            return VN_displayStatus("That's VERY strange.");
        VN_waveDetachMdl(wave, model, 1);
    }
}
