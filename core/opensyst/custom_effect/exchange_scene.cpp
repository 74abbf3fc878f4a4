// Exchanges whole scenes. The program sends 1 when it is ready.

#include "core/database/elemdict.h"
#include "core/database/scenefile.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/exchange_commands.h"
#include "core/opensyst/custom_effect/exchange_streams.h"

namespace
{
// While it lives, all files of scenes and elements are read from the program or written to it.
struct ScenePipe {
    explicit ScenePipe(FILE *file) { VN_pipe = file; }
    ~ScenePipe()
    {
        VN_pipe = nullptr;
        VN_pipedFiles = vn_cusReadingAnim = 0;
    }
    ScenePipe(const ScenePipe &) = delete;
    ScenePipe &operator=(const ScenePipe &) = delete;
};
} // namespace

int vn_cusExchangeScene(const custom_command_list_struct *command)
{
    const Incoming in(command);
    if (!command->processLink || !in.file())
        return vn_cusFail("Cannot exchange a scene without a program");
    const int answer = fgetc(in.file());
    fgetc(in.file());
    if (answer != '1')
        return vn_cusFail("Invalid scene file name");

    if (command->type == VN_CUS_WRITE_SCENE || command->type == VN_CUS_WRITE_ANIMATED_SCENE) {
        Outgoing out;
        const bool written = [&] {
            const ScenePipe pipe(out.file());
            return VN_dbSaveScenePIPE(vn_currentDict(), /*selectedOnly=*/0) != 0;
        }();
        return written ? out.deliver(command) : vn_cusFail("The scene can't be written");
    }
    const ScenePipe pipe(in.file());
    vn_cusReadingAnim = command->type == VN_CUS_READ_ANIMATED_SCENE;
    const int read = VN_dbLoadScenePIPE(vn_currentDict());
    return read ? 1 : vn_cusFail("The scene of the program can't be read");
}
